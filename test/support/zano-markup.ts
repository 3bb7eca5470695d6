import { readFileSync } from "node:fs";

/** The body of the built Zano page, for tests that run only some of its modules. */
export const ZANO_MARKUP = /<body>(.*)<\/body>/s.exec(
  readFileSync("dist/app/renderer/zano/index.html", "utf8"),
)![1]!;
