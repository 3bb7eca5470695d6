// Runs a program until the process that started this ends, however it ends: that closes the pipe between them.
import { spawn } from "node:child_process";

const [program = "", ...args] = process.argv.slice(2);
const child = spawn(program, args, { stdio: ["ignore", "inherit", "inherit"] });
child.on("error", (error) => {
  console.error(error.message);
  process.exit(1);
});
child.on("exit", (code) => process.exit(code ?? 1));

const end = () => child.kill("SIGKILL");
process.stdin.on("close", end).resume();
process.on("SIGINT", end).on("SIGTERM", end);
