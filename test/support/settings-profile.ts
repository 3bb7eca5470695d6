// A user-data folder of its own for each test. One that was never read is as good as a fresh start of the application.
import { dataFolder } from "./data-folder.js";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { beforeEach } from "node:test";
import { desktop } from "../../app/shell/index.js";

let profiles = 0;
export let profile: string;

beforeEach(() => {
  profile = path.join(dataFolder, `profile-${++profiles}`);
  mkdirSync(profile);
  desktop.setUserDataFolder(profile);
});

export const configPath = () => path.join(profile, "config.json");
export const save = (content: unknown) => writeFileSync(configPath(), JSON.stringify(content));
export const saved = () =>
  JSON.parse(readFileSync(configPath(), "utf8")) as Record<string, unknown>;
