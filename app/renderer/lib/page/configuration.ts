// The page's copy of the configuration: read once, and renewed by every change, whoever makes it.
import type {
  ConfigurationChange,
  WindowConfiguration,
} from "../../../contract/records/configuration.js";

let copy: Promise<WindowConfiguration> | undefined;
let pushes = 0;

/** Fails only while no configuration could be read at all. */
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

/** Saves a change and answers the configuration with it. */
export async function saveConfiguration(change: ConfigurationChange): Promise<WindowConfiguration> {
  const pushesBefore = pushes;
  const saved = await zano.configSet(change);
  // A push can be newer than this answer.
  if (pushes === pushesBefore) copy = Promise.resolve(saved);
  return saved;
}
