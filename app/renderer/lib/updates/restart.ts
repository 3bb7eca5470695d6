/** Restarts the application into its downloaded version. Answers why that failed, or "" when it comes. */
export async function restartIntoUpdate(button: HTMLButtonElement): Promise<string> {
  button.disabled = true;
  let reason: string | undefined;
  try {
    const answer = await zano.updaterApplyAndRestart();
    if (answer.ok) return "";
    reason = answer.error;
  } catch (error) {
    reason = (error as Error).message;
  }
  button.disabled = false;
  return `Couldn't restart: ${reason || "unknown error"}`;
}
