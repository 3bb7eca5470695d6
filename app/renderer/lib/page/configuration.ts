// The page's copy of the configuration: read once, and updated with every change, wherever it comes from.
import type {
  ConfigurationChange,
  WindowConfiguration,
} from "../../../contract/records/configuration.js";

let copy: Promise<WindowConfiguration> | undefined;
let pushes = 0;

/** Rejects only if the configuration has never been read successfully. */
export function readConfiguration(): Promise<WindowConfiguration> {
  if (copy) return copy;
  if (!pushes) {
    zano.onConfigChange((configuration) => {
      pushes += 1;
      copy = Promise.resolve(configuration);
    });
  }
  const reading = zano.configGet();
  copy = reading;
  reading.catch(() => {
    if (copy === reading) copy = undefined;
  });
  return reading;
}

/** Saves a change and returns the new configuration. Rejects with a reason for the user. */
export async function saveConfiguration(change: ConfigurationChange): Promise<WindowConfiguration> {
  const pushesBefore = pushes;
  const saved = await zano.configSet(change).catch((error: Error) => {
    error.message = error.message.replace(/^config write failed: /, "");
    throw error;
  });
  // A push can be newer than this answer.
  if (pushes === pushesBefore) copy = Promise.resolve(saved);
  return saved;
}
