#!/usr/bin/env python3
"""Types the help's examples in random order, with odd values and on odd links, and tells what crashes or hangs.

    tests/fuzz/type-at-random.py build/test/vortikal --minutes 30
    xvfb-run -a tests/fuzz/type-at-random.py build/test/vortikal --windows

A line may take long. It hangs when it goes on although it was interrupted. Each kind of finding is told once, and its
lines and the sanitizer's report are kept in a file, which can be fed to the program again.
"""
import argparse
import os
import pathlib
import random
import re
import resource
import select
import signal
import subprocess
import sys
import tempfile
import time

ROOT = pathlib.Path(__file__).resolve().parents[2]
# What ends the program, waits, takes the following lines or reaches out of the scratch folder; and keys.
LEFT_OUT = re.compile(r"(exit|nap|www|say|osc|notify|shm|idle \"shm|oal|play|PCcom|fullscreen|exhibit|lua begin|cat fix|"
                      r"vortikal|Ctrl|Escape|Return|Page|Tab|Up,)")
NUMBER = re.compile(r"(?<![\w.])-?(\d+\.?\d*|\.\d+)(?![\w.])")
ODD_VALUES = ("0 0 -1 -1 1 2 3 -7 0.5 360 1000 65536 1e-9 1e-300 1e9 -1e9 1e30 1e154 1e308 -1e308 2147483647 "
              "-2147483647 -2147483648").split()
LINKS = ["torus 2 3 30", "torus 2 4 40", "load 6.3.2", "load mscl/3.1", "delete all", "unknot 3", "tangle 21",
         "delete all; addbead 0 0 0", "delete all; addbead 0 0 0; addbead 1 0 0", "torus 2 3 20; open 0",
         "torus 2 3 20; scale 0", "torus 2 3 20; scale 1 1 0", "torus 2 3 12; duplicate 0", "torus 2 3 20; scale 1e200",
         "torus 2 3 20; scale 1e-200", "torus 2 3 20; scale 1e308", "torus 2 3 20; mbead 3 0 3e9 1",
         "torus 2 3 20; translate 1e17 0 0", "line from 0 0 0 to 5 0 0 edges 5", "torus 2 4 20; hide 0"]
LINES_OF_A_RUN = 60
PATIENCE, GRACE = 3, 12  # seconds of processor time before the interrupt, and after it


def help_topics():
    topics = []
    for path in sorted((ROOT / "home/help").glob("*.txt")):
        for topic in re.split(r"(?m)^# ", path.read_text()):
            lines = [line for line in re.findall(r"(?m)^> (.*)", topic) if not LEFT_OUT.match(line)]
            if lines:
                topics.append(lines)
    return topics


def parameter_names():
    rows = re.findall(r'(?m)^\w*PARAMETER\([^"]*"([^"]+)"', (ROOT / "src/core/parameters.def").read_text())
    return [name for name in rows if name != "silent"]


def made_odd(line, chance):
    line = NUMBER.sub(lambda found: chance.choice(ODD_VALUES) if chance.random() < 0.3 else found.group(), line)
    if chance.random() < 0.1:
        line += " " + chance.choice(ODD_VALUES)
    return line.rsplit(" ", 1)[0] if chance.random() < 0.05 else line


def random_lines(chance, topics, parameters):
    """The examples of a topic build on each other, so several of them come together."""
    lines = [chance.choice(LINKS)]
    while len(lines) < LINES_OF_A_RUN:
        kind = chance.random()
        if kind < 0.12:
            lines.append(chance.choice(LINKS))
        elif kind < 0.3:
            lines.append(f"{chance.choice(parameters)} = {chance.choice(ODD_VALUES)}")
        elif kind < 0.35:
            lines.append("ago 2")
        else:
            topic = chance.choice(topics)
            some = [line for line in topic if chance.random() < 4 / len(topic)] + [chance.choice(topic)]
            lines += [made_odd(line, chance) if chance.random() < 0.7 else line for line in some]
    return lines


class Run:
    """The program in a scratch folder that is its home too."""

    def __init__(self, program, windows, folder):
        self.report = open(folder / "report", "w+", errors="replace")
        settings = dict(os.environ, HOME=str(folder), TMPDIR=str(folder), UBSAN_OPTIONS="print_stacktrace=1",
                        ASAN_OPTIONS="detect_leaks=0:handle_abort=1:hard_rss_limit_mb=3000", LP_NUM_THREADS="1")
        self.process = subprocess.Popen(
            [program, "-stdin" if windows else "-nographics"], cwd=folder, env=settings, stdin=subprocess.PIPE,
            stdout=subprocess.PIPE, stderr=self.report, bufsize=0, start_new_session=True,
            preexec_fn=lambda: resource.setrlimit(resource.RLIMIT_FSIZE, (200 << 20, 200 << 20)))

    def seconds_used(self):
        fields = pathlib.Path(f"/proc/{self.process.pid}/stat").read_text().rsplit(")", 1)[1].split()
        return (int(fields[11]) + int(fields[12])) / os.sysconf("SC_CLK_TCK")

    def wait(self, mark, seconds):
        """True when the mark has come, or the program's end."""
        limit, deadline, said = self.seconds_used() + seconds, time.time() + 10 * seconds, b""
        while self.seconds_used() < limit and time.time() < deadline:
            if select.select([self.process.stdout], [], [], 0.2)[0]:
                piece = os.read(self.process.stdout.fileno(), 1 << 16)
                said = said[-100:] + piece
                if not piece or mark in said:
                    return True
        return False

    def type(self, line):
        """What came of it: "answered", "interrupted", "hang" or "ended"."""
        try:
            self.process.stdin.write(f"{line}\nsilent = 0; echo line-is-done\n".encode())
        except BrokenPipeError:
            return "ended"
        if self.wait(b"line-is-done\n", PATIENCE):
            return "answered" if self.process.poll() is None else "ended"
        self.process.send_signal(signal.SIGINT)
        if self.wait(b"line-is-done\n", GRACE):
            return "interrupted"
        self.process.send_signal(signal.SIGABRT)  # the sanitizer tells where it is
        return "hang"

    def end(self):
        """What the sanitizers have said; empty when all went well."""
        try:
            self.process.communicate(timeout=60)
        except subprocess.TimeoutExpired:
            self.process.send_signal(signal.SIGABRT)
            self.process.communicate()
        try:
            os.killpg(self.process.pid, signal.SIGKILL)
        except ProcessLookupError:
            pass
        self.report.seek(0)
        found = re.search(r"(?s)[^\n]*(runtime error|ERROR: AddressSanitizer|hard rss limit|Fatal error).*",
                          self.report.read())
        return found.group() if found else f"signal {-self.process.returncode}" if self.process.returncode < -2 else ""


def place_of(report, last_line):
    places = re.findall(r"\bsrc/([\w/]+\.cpp:\d+)", report)
    return " ".join(places[:2]) or last_line.split()[0]


def main():
    parser = argparse.ArgumentParser(description=__doc__.split("\n")[0])
    parser.add_argument("program")
    parser.add_argument("--windows", action="store_true")
    parser.add_argument("--minutes", type=float, default=30)
    parser.add_argument("--seed", type=int, default=int(time.time()))
    parser.add_argument("--findings", type=pathlib.Path, default=ROOT / "build/findings")
    options = parser.parse_args()
    options.findings.mkdir(parents=True, exist_ok=True)
    topics, parameters = help_topics(), parameter_names()
    seen, typed, seed, end = set(), 0, options.seed, time.time() + 60 * options.minutes
    while time.time() < end:
        seed += 1
        with tempfile.TemporaryDirectory() as folder:
            run, lines = Run(os.path.abspath(options.program), options.windows, pathlib.Path(folder)), []
            for line in random_lines(random.Random(seed), topics, parameters):
                lines.append(line)
                if (result := run.type(line)) != "answered":
                    break
            report = run.end()
        typed += len(lines)
        kind = "hang" if result == "hang" else "memory" if "hard rss limit" in report else "crash"
        if report and (kind, place := place_of(report, lines[-1])) not in seen:
            seen.add((kind, place))
            (options.findings / f"{seed}.vxc").write_text("\n".join(lines) + "\n")
            (options.findings / f"{seed}.txt").write_text(report)
            print(f"{seed}: {kind} at {place}: {lines[-1]}", flush=True)
    print(f"{typed} lines typed, {len(seen)} findings")
    return bool(seen)


if __name__ == "__main__":
    sys.exit(main())
