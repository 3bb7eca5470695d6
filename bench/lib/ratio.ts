export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!;
}

/** Prints the ratio of the application's median to the others' median. */
export function printRatio(name: string, unit: string, own: number[], others: number[]): void {
  const [figure, other] = [median(own), median(others)];
  const [shown, otherShown] = [figure, other].map((value) => Number(value.toPrecision(3)));
  const details = `${shown} against ${otherShown} ${unit}`;
  console.log(`${name}: ${(figure / other).toFixed(2)} (${details})`);
}
