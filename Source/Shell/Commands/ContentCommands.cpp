// The commands of papers, gradients, weaves, patterns, nozzles and the image portfolio.
#include "Source/ContentLibraries/Express.h"
#include "Source/ContentLibraries/FractalPattern.h"
#include "Source/ContentLibraries/GradientEditor.h"
#include "Source/ContentLibraries/HalftonePapers.h"
#include "Source/ContentLibraries/ItemCapture.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/NozzleMaking.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/ContentLibraries/PaperSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/ContentLibraries/PreviousLibraries.h"
#include "Source/ContentLibraries/WeavingEditor.h"
#include "Source/ContentLibraries/WeavingSettings.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/LastEffect.h"

using enum LibraryKind;

// Shared by the commands that open a default library. The kind that is asked about is the kind
// that is restored, so a new content kind needs just one more call with its own LibraryKind.
static void restore_after_asking(LibraryKind kind) {
    // Nothing is restored when may_restore_default_library returns false, and the command then
    // ends without a message of its own.
    if (may_restore_default_library(kind)) restore_default_library(kind);
}

void CMDCaptureTexture(const CMDParams&) { do_capture_texture(); }
void CMDMakePaperTexture(const CMDParams&) { do_make_paper_texture(); }
void CMDToggleInvertPaperGrain(const CMDParams&) { toggle_invert_grain(); }
// The kind passed here decides which library is chosen. The gradient, weave, pattern, nozzle and
// portfolio commands below use the same call.
void CMDOpenPaperLibrary(const CMDParams&) { choose_library(Papers); }
void CMDOpenDefaultPaperLibrary(const CMDParams&) { restore_after_asking(Papers); }

void CMDEditGradient(const CMDParams&) { edit_gradation(); }
void CMDCaptureGrad(const CMDParams&) { do_capture_ramp(); }
void CMDSaveGrad(const CMDParams&) { save_gradient(); }
void CMDOpenGradLibrary(const CMDParams&) { choose_library(Gradients); }
void CMDOpenDefaultGradLibrary(const CMDParams&) { restore_after_asking(Gradients); }

void CMDEditWeave(const CMDParams&) { edit_weaving(); }
void CMDSaveWeave(const CMDParams&) { save_weaving_btn(); }
void CMDGetWeaveColorSet(const CMDParams&) { get_weaving_color_set(); }
void CMDPutColorSetInWeave(const CMDParams&) { put_weaving_color_set(); }
void CMDOpenWeavingLibrary(const CMDParams&) { choose_library(Weaves); }
void CMDOpenDefaultWeavingLibrary(const CMDParams&) { restore_after_asking(Weaves); }

void CMDCapturePattern(const CMDParams&) { do_capture_pattern(); }
void CMDDefinePattern(const CMDParams&) { toggle_pattern(); }
void CMDMakeFractalPattern(const CMDParams&) { do_fractal(); }
void CMDAddImageToLibrary(const CMDParams&) { add_image_to_pattern_library(); }
void CMDCheckOutPattern(const CMDParams&) { check_out_pattern(); }
void CMDOpenPatternLibrary(const CMDParams&) { choose_library(Patterns); }
void CMDOpenDefaultPatternLibrary(const CMDParams&) { restore_after_asking(Patterns); }

void CMDLoadNozzle(const CMDParams&) { structured_clone_open(); }
void CMDAddNozzleToLibrary(const CMDParams&) { add_sclone_to_nozzle_library(); }
void CMDCheckOutNozzle(const CMDParams&) { check_out_nozzle(); }
void CMDSetNozzleScale(const CMDParams&) { nozzle_scale_dialog(); }
void CMDOpenNozzleLibrary(const CMDParams&) { choose_library(Nozzles); }
void CMDOpenDefaultNozzleLibrary(const CMDParams&) { restore_after_asking(Nozzles); }

// Portfolio goes through choose_library like the other kinds, but has no command here that
// restores a default.
void CMDOpenImagesLib(const CMDParams&) { choose_library(Portfolio); }

// Needs a current layer that is a group. With no document, no current layer or a layer of another
// kind, it returns without doing anything.
void CMDMakeNozzleFromGroup(const CMDParams&) {
    const canvas* doc = canvas::main_buffer;
    // The order of the tests matters: both pointers are checked before they are followed. The kind
    // test is also what makes the static_cast below valid, since that cast checks nothing at run
    // time.
    if (doc && doc->current_layer && doc->current_layer->kind == CruiserKind::Group)
        group_to_structured_clone(*static_cast<cruiser_group*>(doc->current_layer));
}

void CMDExpressInImage(const CMDParams&) { do_grad_express(false); }
// Runs the effect first, then records this handler itself as the last effect. CMDExpressInImage
// passes the same false to its own function but records nothing, so it leaves the previously
// recorded effect in place.
void CMDExpressTexture(const CMDParams&) {
    do_grain_express(false);
    // Reached whatever do_grain_express did, as no result of it is looked at here.
    set_last_effect(CMDExpressTexture);
}
