// `npm start`: everything that a fresh clone lacks, then the application in this same process.
import { setup } from "./setup.mjs";

try {
  await setup();
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
await import("../dist/app/main/main.js");
