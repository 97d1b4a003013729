import { test } from "@playwright/test";

/** A row of the table. One without a limit only explains its neighbours. */
export interface Figure {
  measure: string;
  value: number;
  unit: string;
  atMost?: number;
  atLeast?: number;
}

export const FIGURE_ANNOTATION = "figure";

export function report(...figures: Figure[]): void {
  for (const figure of figures)
    test.info().annotations.push({ type: FIGURE_ANNOTATION, description: JSON.stringify(figure) });
}

export function median(samples: readonly number[]): number {
  const sorted = samples.toSorted((a, b) => a - b);
  const middle = (sorted.length - 1) / 2;
  return ((sorted[Math.floor(middle)] ?? Number.NaN) + (sorted[Math.ceil(middle)] ?? Number.NaN)) / 2;
}

/** Takes the samples one after another. */
export async function repeat<Sample>(times: number, take: (round: number) => Promise<Sample>): Promise<Sample[]> {
  const samples: Sample[] = [];
  for (let round = 0; round < times; round += 1) samples.push(await take(round));
  return samples;
}
