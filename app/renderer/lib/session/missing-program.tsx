/** Placed wherever the wallet program is needed, and shown while that is missing. */
export function MissingProgram() {
  return (
    <div class="missingProgram" hidden>
      <p class="notice" role="status" />
      <button class="button" type="button">
        Choose wallet program…
      </button>
    </div>
  );
}
