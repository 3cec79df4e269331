/*
 * Tests of Lua inside the program, driven by typed command lines whose printed answers are
 * compared as text. Lua code goes in through line mode, or through files that the tests write and
 * the lua commands run. The Lua state lasts from one line to the next, so globals set in one call
 * are read in later ones, and the fixture closes it around each test. Other tests call the event
 * hooks directly, or stop endless scripts with a timer signal.
 */
#include <algorithm>
#include <csignal>

#include <sys/time.h>

#include "bridge/lua/lua_functions.h"
#include "bridge/lua/lua_hooks.h"
#include "command/command.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/link.h"
#include "core/program.h"
#include "support/session.h"

namespace vortikal {

class Lua : public Session {
 protected:
  // Closing before and after gives each test a new state. Debugging is switched off as well,
  // because one test switches it on.
  Lua() { type("lua close"); }
  ~Lua() override { type("lua close\nlua debug off"); }
  /// Types Lua code, which may hold any character, as a line in Lua line mode.
  static std::string run(const std::string& code) { return type("lua begin\n" + code + "\nlua end"); }
  // Lua's print puts tabs between the values and ends the line, which is why expected answers hold
  // \t and a final \n.
  static std::string print(const std::string& values) { return run("print(" + values + ")"); }
};

TEST_F(Lua, FunctionsAnswerScripts) {
  // The cases below count on this single component of 30 beads.
  type("torus 2 3 30");
  write_file("b.k", "");
  write_file("a.txt", "");
  // The pattern *.k is expected to give b.k alone, though this name has the same ending.
  write_file("odd(1).k", "");
  // A number given as text is accepted: 12000000000.7 loses its fraction under %d and keeps all
  // its digits, which 32 bits couldn't hold. Index -1 counts from the end, so it names bead 30.
  const struct {
    const char* values;
    const char* answer;
  } cases[] = {
      {"captureVX('echo  a b ')", "a b"},
      {"captureVX('echo -n a')", ""},
      {"#lcaptureVX('echo 1 2'), lcaptureVX('echo 1 2')[1], tcaptureVX('echo 1 2')[0]", "2\t1\t1"},
      {"#mlcaptureVX('echo 1 2;echo 3'), mlcaptureVX('echo 1 2;echo 3')[2][1]", "2\t3"},
      {"captureVX([[lua . print(captureVX('echo inner'), 'outer')]])", "inner\touter"},
      {"captureVX([[lua . x = paramVX('vscale') print(x)]])", "0.35"},
      {"timeVX() >= 0", "true"},
      {"paramVX('ncomps'), paramVX('new'), paramVX('background'), paramVX('nix'), paramVX('')",
       "1\ttrue\t4473924\tunknown\tmissing argument"},
      {"sprintfVX('%05.1f', 2.25), sprintfVX('100%% %d beads', '12000000000.7')", "002.2\t100% 12000000000 beads"},
      {"sprintfVX('%d', 2^53), sprintfVX('%.3f', 2^53 - 1)", "9007199254740992\t9007199254740991.000"},
      {"sprintfVX('%%lf %5.2lf', 2.25), sprintfVX('%ld', 7)", "%lf  2.25\t7"},
      {"chooseVX('a'), chooseVX('x y', '1 0'), chooseVX('x y', '1'), chooseVX('')",
       "a\tnon positive value\tsize mismatch 1 != 2\tbad data t"},
      {"table.concat(dirVX('*.k')), #dirVX(), #dirVX('?.k'), #fingerTipsVX()", "b.k\t3\t1\t0"},
      {"#getComponentVX(0), #getComponentVX(0, 5, 2), getComponentVX(0, -1)[1].x == getComponentVX(0)[30].x",
       "30\t4\ttrue"},
  };
  for (const auto& [values, answer] : cases) EXPECT_EQ(print(values), std::string(answer) + "\n") << values;

  EXPECT_EQ(run("executeVX(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 'echo ARG10 ARG1')"), "10 1\n");
  // Both the semicolon and the line end separate commands. The spaces around c vanish, and the
  // blank rest gives no output.
  EXPECT_EQ(run("executeVX('echo a;echo b\\n  echo c  \\n')"), "a\nb\nc\n");
  // A bad argument is reported, yet the command still runs with a marker in its place.
  EXPECT_EQ(run("executeVX({}, 'echo ARG1')"), "argument #1 passed to executeVX() is invalid\nINVALID1\n");
  EXPECT_EQ(run("captureVX()"), "*** wrong number of arguments (0) for captureVX command\n");
  EXPECT_EQ(run("captureVX({})"), "*** was expecting a string\n");
  EXPECT_EQ(run("sceneryVX('x')"), "Absurd value of 0 for number of vertices! (line #0)\n");
  // Refused are a string for a number, a second value that wasn't passed, a write through a
  // pointer, and a width taken from the arguments.
  for (const char* format : {"%s", "%d %d", "%n", "%*d"})
    EXPECT_NE(run("sprintfVX('" + std::string(format) + "', 1)").find("bad format"), std::string::npos) << format;
  // The text is written as it is, so %d stays in the file. The name may hold a space and a
  // semicolon.
  run("fprintfVX('my file;.txt', 'a%d\\n')");
  EXPECT_EQ(read_file("my file;.txt"), "a%d\n");
  EXPECT_TRUE(print("os.tmpname()").starts_with(temporary_folder() + "/"));
  // The redirection takes what Lua prints, while the capture inside still hands its text to the
  // script.
  EXPECT_EQ(type("lua . print(captureVX('echo inner')) > out"), "");
  EXPECT_EQ(read_file("out"), "inner\n");
  EXPECT_EQ(capture_command_output("echo 'quoted' \\"), "'quoted' \\");
}

TEST_F(Lua, AddsAndReadsComponents) {
  // The table is filled from 3 down to 1, yet the beads must come in the order of their indexes. A
  // missing z counts as 0, so the third bead is (3, 9, 0).
  run("p = {} for i = 3, 1, -1 do p[i] = {x = i, y = i * i} end");
  run("addComponentVX(p, false) addComponentVX(p)");
  ASSERT_EQ(link.component_count, 2);
  EXPECT_FALSE(link.component[0].closed);
  EXPECT_TRUE(link.component[1].closed);
  EXPECT_EQ(link.position[2], (Vector3{3, 9, 0}));
  EXPECT_EQ(run("addComponentVX({})"), "*** a component needs points with numbers x, y and z\n");
  // In turn a NaN, text that is no number, values without the names x, y and z, and something that
  // is no table.
  for (const char* point : {"{x = 0/0}", "{x = 'two'}", "{1, 2, 3}", "1"})
    EXPECT_EQ(run("addComponentVX({" + std::string(point) + "})"),
              "*** a component needs points with numbers x, y and z\n");
  EXPECT_EQ(run("getComponentVX(2)"), "*** no component with index 2\n");
  EXPECT_EQ(run("getComponentVX('left')"), "*** was expecting a number\n");
  // The component has three beads, so 4 is the first index past its end.
  EXPECT_EQ(run("getComponentVX(0, 4)"), "*** bad index of 4, must be in [1, 3] or [-1, -3]\n");
  run("addComponentVX({{x = 1}, {x = 2}})");
  EXPECT_FALSE(link.component[2].closed);  // two points make no loop
}

TEST_F(Lua, RunsFilesWithArguments) {
  write_file("t.lua", "print('', luaSource)");
  EXPECT_EQ(type("lua run t"), "\tt.lua\n");
  // The count shows whether the state outlived the last run. The script clears luaSource at its
  // end, so a later value must have been set anew.
  write_file("demo.lua",
             "count = (count or 0) + 1 print(count, #arg, arg[1], arg[2], luaDebug, luaSource) luaSource = nil");
  write_file("other.lua", "print(count)");
  type("lua debug on");
  // The lone quote reaches the script as part of its argument.
  EXPECT_EQ(type("lua run demo a 'b"), "1\t2\ta\t'b\ttrue\tdemo.lua\n");
  EXPECT_EQ(type("lua run demo"), "2\t0\tnil\tnil\ttrue\tdemo.lua\n");
  // Here the count goes on to 3, but luaSource stays nil as the script left it.
  EXPECT_EQ(type("lua do demo.lua"), "3\t0\tnil\tnil\ttrue\tnil\n");
  EXPECT_EQ(type("lua run other"), "nil\n") << "another file starts afresh";
  EXPECT_EQ(type("lua rerun"), "nil\n");
  // Each named VM has globals of its own: one counts to 2 while two begins at 1.
  EXPECT_EQ(type("lua dovm one demo\nlua dovm one demo\nlua dovm two demo"),
            "1\t0\tnil\tnil\ttrue\tnil\n2\t0\tnil\tnil\ttrue\tnil\n1\t0\tnil\tnil\ttrue\tnil\n");
  // Only lua dovm makes a VM; lua .vm with an unknown name is an error.
  EXPECT_EQ(type("lua .vm one print(count)\nlua .vm none x"), "2\n*** no VM with name `none'\n");
  EXPECT_EQ(type("lua run missing"), "*** can't open file `missing.lua'\n");
}

TEST_F(Lua, TheExampleMakesATableOfMeasures) {
  type("torus 2 3 30");
  const std::string table = type("lua run relax-table 2 5");
  EXPECT_EQ(std::count(table.begin(), table.end(), '\n'), 3) << table;
  EXPECT_NE(table.find("\n           5 "), std::string::npos) << table;
  // The table measures is still there after the run, and relaxing must have shortened the knot.
  EXPECT_LT(std::stod(print("measures[2].length")), std::stod(print("measures[1].length")));
  run("set('vscale', 0.25) addCurve(7, function(t) return t, 0, 0 end)");
  EXPECT_EQ(parameter("vscale"), 0.25);
  // The 30 beads of the torus knot and 7 of the new curve.
  EXPECT_EQ(link.bead_count, 37);
}

TEST_F(Lua, ErrorsAreReportedOnceWithTheirPlace) {
  write_file("bad.lua", "local x\nx.y = 1");
  EXPECT_EQ(type("lua run bad"), "*** bad.lua:2: attempt to index a nil value (local 'x')\n");
  EXPECT_EQ(type("lua . error('no')"), "*** an error: [string \"error('no')\"]:1: no\n");
  EXPECT_EQ(type("lua . print(1) x ="), "*** an error: [string \"print(1) x =\"]:1: unexpected symbol near <eof>\n");
  // Lua is entered again by a command that a coroutine runs.
  EXPECT_EQ(run("coroutine.wrap(function() executeVX('lua . print(7)') coroutine.yield() end)()"), "7\n");
  EXPECT_EQ(run("executeVX('lua close') print(8)"), "8\n") << "a state that is closed while it runs comes to its end";
  // The closed state is gone by now, so the stack is that of a new one.
  EXPECT_EQ(type("lua stack -n"), "0\n");
  EXPECT_EQ(type("lua push 2.5\nlua push x\nlua . y = {}\nlua stack"), "VM stack (2 entries):\n1: 2.5\n2: `x'\n\t");
}

TEST_F(Lua, AScriptWithoutEndCanBeInterrupted) {
  std::signal(SIGALRM, [](int) { request_user_interrupt(); });
  // The timer fires after 50 ms and then every 50 ms, so a script that catches one interruption
  // meets the next. The zero value stops it.
  const itimerval soon{{0, 50000}, {0, 50000}}, never{};
  // Each script tries another way to go on: catching the error, looping in a coroutine, removing
  // the hook, staying in commands, or calling a very short function.
  for (const char* code : {"while true do end", "while true do pcall(function() while true do end end) end",
                           "while true do coroutine.resume(coroutine.create(function() while true do end end)) end",
                           "pcall(debug.sethook) while true do end", "while true do executeVX('nop') end",
                           "f = function() end while true do pcall(f) end"}) {
    ::setitimer(ITIMER_REAL, &soon, nullptr);
    const std::string answer = run(code);
    ::setitimer(ITIMER_REAL, &never, nullptr);
    EXPECT_NE(answer.find(":1: interrupted"), std::string::npos) << code << answer;
  }
  std::signal(SIGALRM, SIG_DFL);
}

TEST_F(Lua, StartsNoProgramWhenThatIsForbidden) {
  const char* const kStarts[] = {"os.execute('true')", "io.popen('true')", "package.loadlib('x', '*')"};
  // An error inside pcall makes its first result false, and that counts as refused.
  const auto refused = [](const std::string& code) {
    return run("print(pcall(function() " + code + " end))").starts_with("false");
  };
  for (const char* code : kStarts) EXPECT_FALSE(refused(code)) << code;
  // The next state must be made inside the scope below, not taken over from before it.
  type("lua close");
  const SecureScope scope(1);
  for (const char* code : kStarts) EXPECT_TRUE(refused(code)) << code;
  // Files can still be opened; only the starts are refused.
  EXPECT_FALSE(refused("io.open('f', 'w')"));
  // The message of a failed require lists the places searched, and no shared library may be among
  // them.
  EXPECT_EQ(run("require 'nothing'").find(".so'"), std::string::npos);
}

TEST_F(Lua, LineModeOfAScriptIsItsOwn) {
  // The semicolon, the dashes and the percent sign belong to Lua here. The script ends with line
  // mode still on, yet the next typed line is read as a command.
  write_file("a.vxc", "lua begin\nx = 'a;b' -- %\nlua end\necho -n after\nlua begin");
  EXPECT_EQ(type("<a\necho typed\nlua . print(x)"), "aftertyped\na;b\n");
  write_file("b.vxc", "echo command");
  // The other way round, a script started from Lua begins with commands.
  EXPECT_EQ(run("executeVX('<b') print(x)"), "command\na;b\n");
}

TEST_F(Lua, FunctionsAnswerEvents) {
  EXPECT_EQ(type("lua relax nix"), "*** function `nix' does not exist\n");
  EXPECT_EQ(type("lua tm 1 2 0 0"), "");
  run("mouseVX('mouse') keyboardVX('keyboard')");
  // The hook was switched on before its function exists, which gives this answer instead of an
  // error.
  EXPECT_EQ(type("lua tm 1 2 0 0"), "not found\n");
  run("function __mouseFunc(x, y, button, up) print(x, y, button, up) return up end");
  EXPECT_EQ(type("lua tm 1 2 0 1"), "1.0\t2.0\t0.0\ttrue\n");
  EXPECT_TRUE(lua_mouse_func(1, 2, 0, 1));
  EXPECT_FALSE(lua_mouse_func(1, 2, 0, 0));
  // In Lua, and binds tighter than or, so this accepts either the key a with true or F1 with 4.
  run("function __keyboardFunc(x, y, key, what) return key == 'a' and what == true or key == 'F1' and what == 4 end");
  EXPECT_TRUE(lua_keyboard_func('a', true, 0, 0));
  EXPECT_FALSE(lua_keyboard_func('a', false, 0, 0));
  EXPECT_TRUE(lua_special_func("F1", 4, 0, 0));
  type("reset");
  // A reset switches the hooks off, though the function still exists.
  EXPECT_FALSE(lua_keyboard_func('a', true, 0, 0));

  type("torus 2 3 30");
  run("steps = {} function step(which) steps[#steps + 1] = which end");
  type("lua relax step\nago 2");
  // Each of the two steps calls the function with 0 and then with 1.
  EXPECT_EQ(print("table.concat(steps)"), "0101\n");
  run("function step(which) steps[#steps + 1] = which executeVX('ago 1') end steps = {}");
  type("ago 1");
  EXPECT_EQ(print("table.concat(steps)"), "01\n") << "a hook that is running isn't called again";
  run("function step() error('broken') end");
  const std::string answer = type("ago 2");
  EXPECT_NE(answer.find(":1: broken\nsomething went wrong!\n"), std::string::npos) << answer;
  // Two steps were asked for, so a hook left on would have reported its error twice.
  EXPECT_EQ(answer.find(":1: broken"), answer.rfind(":1: broken")) << "a failing hook is switched off";
  type("lua relax step\nlua close\nlua debug");
  // The hook outlives the state in which it was set, and the new state lacks its function.
  EXPECT_EQ(type("ago 1"), "*** function `step' does not exist\nsomething went wrong!\n");
}

}  // namespace vortikal
