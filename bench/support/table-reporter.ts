/*
 * Gathers the figures that tests attach to themselves as JSON annotations and prints them as one
 * aligned table when the run ends. Progress, output and errors are passed on to the console as
 * they come.
 */
import { availableParallelism, loadavg } from "node:os";
import type { FullResult, Reporter, TestCase, TestError, TestResult } from "@playwright/test/reporter";
import { FIGURE_ANNOTATION, type Figure } from "./figures";

const HEADINGS = ["measure", "result", "target", ""];

function cellsOf({ measure, value, unit, atMost, atLeast }: Figure): string[] {
  // Three significant digits are shown, and the conversion back to a number avoids exponents:
  // 1234.5 gives 1.23e+3 and then 1230. The verdict uses the unrounded value, so 1.204 appears as
  // 1.2 yet misses a limit of 1.2.
  const result = `${Number(value.toPrecision(3))} ${unit}`;
  if (atMost !== undefined) return [measure, result, `≤ ${atMost} ${unit}`, value <= atMost ? "met" : "MISSED"];
  if (atLeast !== undefined) return [measure, result, `≥ ${atLeast} ${unit}`, value >= atLeast ? "met" : "MISSED"];
  // A figure without a limit is indented, to read as a detail of the row above.
  return [`  ${measure}`, result, "", ""];
}

function formatTable(rows: string[][]): string {
  // The headings are passed in as the first row, so they widen the columns too.
  const widths = HEADINGS.map((_, column) => Math.max(...rows.map((cells) => cells[column]?.length ?? 0)));
  const formatRow = (cells: string[]) => cells.map((cell, column) => cell.padEnd(widths[column] ?? 0)).join("   ");
  return rows.map((cells) => formatRow(cells).trimEnd()).join("\n");
}

/** Prints the figures of all measures as one table. A missed target is shown, but only a broken measure fails the run. */
export default class TableReporter implements Reporter {
  private readonly figures: Figure[] = [];

  onTestEnd({ title }: TestCase, { status, duration, errors, annotations }: TestResult): void {
    console.log(`${title}: ${status === "passed" ? "measured" : status} in ${Math.round(duration / 1000)} s`);
    for (const error of errors) this.onError(error);
    for (const { type, description } of annotations) {
      if (type === FIGURE_ANNOTATION && description) this.figures.push(JSON.parse(description));
    }
  }

  onStdOut(chunk: string | Buffer): void {
    process.stdout.write(chunk);
  }

  onError({ stack, message }: TestError): void {
    console.error(stack ?? message);
  }

  onEnd({ duration }: FullResult): void {
    console.log(`\n${formatTable([HEADINGS, ...this.figures.map(cellsOf)])}\n`);
    console.log(
      `${Math.round(duration / 1000)} s, load ${loadavg()[0]?.toFixed(1)} on ${availableParallelism()} cores`,
    );
  }
}
