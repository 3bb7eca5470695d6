import { build } from "esbuild";

/** Bundles modules of the pages into one script, with their exports in `page`. Each run starts without state. */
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
