/*
 * Turns a PostScript file into a PDF by running Ghostscript on the paths held by a data provider
 * and a data consumer.
 */
#include "Platform/Basics/Process.h"
#include "Platform/Drawing/VectorContext.h"

struct CGDataConsumer {
    std::string path;
};
struct CGPSConverter {};

CGDataConsumerRef CGDataConsumerCreateWithURL(CFURLRef address) {
    std::string path = PathFromURL(address);
    // The caller owns the result and frees it with CGDataConsumerRelease, which also takes null.
    return path.empty() ? nullptr : new CGDataConsumer{path};
}
void CGDataConsumerRelease(CGDataConsumerRef consumer) { delete consumer; }

CGPSConverterRef CGPSConverterCreate(void*, const void*, const void*) { return new CGPSConverter; }
void CGPSConverterRelease(CGPSConverterRef converter) { delete converter; }

bool CGPSConverterConvert(CGPSConverterRef, CGDataProviderRef provider, CGDataConsumerRef consumer, const void*) {
    if (!provider || !consumer || provider->path.empty()) return false;
    std::string output; // the interpreter takes a single percent sign for a page number
    // A file named "50%.pdf" is passed as "50%%.pdf".
    for (char c : consumer->path)
        output += c == '%' ? "%%" : std::string(1, c);
    // Batch mode without pauses keeps the interpreter from waiting for input.
    return RunProgram({"gs", "-q", "-dSAFER", "-dBATCH", "-dNOPAUSE", "-sDEVICE=pdfwrite", "-sOutputFile=" + output,
                       "-f", provider->path}) == 0;
}
