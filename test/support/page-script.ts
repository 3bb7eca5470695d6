import { build } from "esbuild";

/** Modules of the pages as one script, which has their exports in `page`: run again, they begin without state. */
export async function buildPageScript(modules: readonly string[]): Promise<string> {
  const { outputFiles } = await build({
    stdin: {
      contents: modules.map((name) => `export * from "./${name}.ts";`).join("\n"),
      resolveDir: "app/renderer/lib",
    },
    bundle: true,
    write: false,
    format: "iife",
    globalName: "page",
  });
  return outputFiles[0]!.text;
}
