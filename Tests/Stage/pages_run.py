#!/usr/bin/env python3
"""Help goes to the desktop's browser, welcome pages come from a server or without one, and neither is needed to paint.

pages_run.py BUILD_FOLDER    77 when the tools for a real display are missing
"""
import http.server
import os
import pathlib
import re
import shutil
import subprocess
import sys
import tempfile
import threading

from display import Display, skip_without_tools, wait_for

GREEN, BLUE = (0, 200, 0), (0, 0, 200)
TO_MANUAL = "umbrane://help/"  # how links of the quick guide begin
TIP = (520, 520)  # a place of the screen in the frame of the welcome screen


def page_in(colour):
    return f'<html><body style="margin: 0"><div style="height: 200px; background-color: rgb{colour}"></div></body></html>'


def play(folder, environment, lines):
    (folder / "lines.scenario").write_text(lines)
    subprocess.run([folder / "umbrane_on_stage", "lines.scenario"], cwd=folder, env=environment, check=True)


def check_links(pages):
    """Those of the manual and the quick guide lead to pages that are there, and to places in them."""
    for page in pages.rglob("*.html"):
        for link in re.findall('href="([^"]+)"', page.read_text()):
            name, _, place = link.removeprefix(TO_MANUAL).partition("#")
            folder = pages if link.startswith(TO_MANUAL) else page.parent
            target = folder / name if name else page
            found = target.is_file() and (not place or f'id="{place}"' in target.read_text())
            assert found, f"{page.name} links to {link}"


def check_help(folder, environment):
    """As on some desktops, the opener lasts as long as the browser: here, until the program has gone."""
    opener, opened = folder / "xdg-open", folder / "opened"
    opener.write_text(f'#!/bin/sh\necho "$1" >> "{opened}"\nwhile kill -0 $PPID 2>/dev/null; do sleep 0.1; done\n')
    opener.chmod(0o755)
    link = '<a style="display: block; height: 100px" href="umbrane://help/tools.html">More</a>'
    (folder / "Resources/Help/Guide/tools.html").write_text(f"<html><body>{link}</body></html>")
    play(folder, dict(environment, PATH=f"{folder}:{environment['PATH']}"),
         'menu "Help" "Umbrane Manual"\nkey f1\ncontrol "Lasso"\nwait 0.5\nclick "Page" 40 20\nwait 0.5\n')
    manual = folder / "user/umbrane/Manual"
    pages = [f"{manual}/index.html", f"file://{manual}/tools.html"]
    wait_for(lambda: opened.read_text().splitlines() == pages, "both pages are opened")


class Tips(http.server.BaseHTTPRequestHandler):
    def do_GET(self):
        self.send_response(200)
        self.end_headers()
        hostile = "<script>location.href = 'umbrane://close/'</script>"
        self.wfile.write((page_in(GREEN) + hostile).encode())

    def log_message(self, *_):
        pass


def check_welcome(folder, environment, colour, what):
    with Display(str(folder)) as display:
        program = subprocess.Popen([folder / "umbrane"], cwd=folder, env=dict(display.environment, **environment))
        try:
            wait_for(lambda: display.pixel(*TIP) == colour, what)
        finally:
            program.kill()
            program.wait()


def check_network(folder, environment):
    server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Tips)
    threading.Thread(target=server.serve_forever, daemon=True).start()
    pages = folder / "Resources/HTML"
    redirect = pages / "Welcome/Redirect.html"
    online = f"umbrane://leftonline/127.0.0.1:{server.server_port}/tip.html;umbrane://leftoffline/"
    redirect.write_text(redirect.read_text().replace("umbrane://leftoffline/", online))
    for tip in (pages / "offlineTips").iterdir():
        tip.write_text(page_in(BLUE))
    check_welcome(folder, environment, GREEN, "the server's page is shown")
    server.shutdown()
    server.server_close()
    check_welcome(folder, environment, BLUE, "the page that ships is shown")


def main():
    build = pathlib.Path(sys.argv[1])
    with tempfile.TemporaryDirectory() as name:
        folder = pathlib.Path(name).resolve()
        shutil.copytree(build / "Resources", folder / "Resources")
        for program in ("umbrane", "Tests/umbrane_on_stage"):
            shutil.copy(build / program, folder)
        user = {name: str(folder / "user") for name in ("HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME")}
        (folder / "user").mkdir()
        check_links(folder / "Resources/Help")
        check_help(folder, dict(os.environ, **user))

        bundle = folder / "Resources/Velmora.bundle"
        bundle.rename(folder / "bundle")
        play(folder, dict(os.environ, **user),
             'menu "Help" "Welcome Screen"\nexpect no window "Welcome"\nkey f1\nmenu "File" "New…"\nkey return\n')
        (folder / "bundle").rename(bundle)

        skip_without_tools()
        check_network(folder, user)


main()
