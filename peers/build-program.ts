// Bundles a stand-in for an outside program into one file that runs wherever it is copied to.
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import path from "node:path";
import { build } from "esbuild";

const FOLDER = path.resolve(import.meta.dirname, "../dist/peers");

interface ProgramSource {
  entry: string;
  /** Relative to `dist/peers`, where all stand-ins are built. */
  name: string;
  /** Lines that a shell runs and JavaScript skips. They start the file with `node "$0" "$@"`. */
  firstLines: string;
}

/** Returns the program's path. The file of an unchanged program isn't written again. */
export async function buildProgram({ entry, name, firstLines }: ProgramSource): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [entry],
    bundle: true,
    write: false,
    format: "esm",
    platform: "node",
    target: "node20",
    banner: { js: firstLines },
  });
  const code = Buffer.from(outputFiles[0]!.contents);
  const program = path.join(FOLDER, name);
  if (existsSync(program) && readFileSync(program).equals(code)) return program;
  mkdirSync(path.dirname(program), { recursive: true });
  // Several tests may build at once, and one may already run the program.
  const part = `${program}.${process.pid}`;
  writeFileSync(part, code, { mode: 0o755 });
  renameSync(part, program);
  return program;
}
