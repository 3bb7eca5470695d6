// `npm start`: installs and builds whatever is missing, then runs the application in this same process.
import { setup } from "./setup.mjs";

try {
  await setup();
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
await import(new URL("../dist/app/main/main.js", import.meta.url).href);
