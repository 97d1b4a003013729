import type { ButtonActions } from "../../core/dom/action-clicks";
import { writeText } from "../../core/dom/fields/typed-text";
import { focusElement } from "../../core/dom/focus";
import { insertTextAtSelection, type TextEdit, type TextSelection } from "../../core/format/input/text-insertion";

type Tool = (selection: TextSelection) => TextEdit;

function lineStart(text: string, position: number): number {
  return text.slice(0, position).lastIndexOf("\n") + 1;
}

function lineEnd(text: string, position: number): number {
  const lineBreak = text.indexOf("\n", position);
  return lineBreak < 0 ? text.length : lineBreak;
}

function insertHeading({ value, selectionStart }: TextSelection): TextEdit {
  const mark = "# ";
  const start = lineStart(value, selectionStart);
  return { value: value.slice(0, start) + mark + value.slice(start), caret: selectionStart + mark.length };
}

function prefixLines(prefix: string): Tool {
  return ({ value, selectionStart, selectionEnd }) => {
    const start = lineStart(value, selectionStart);
    const end = lineEnd(value, selectionEnd);
    // A mark without its blank starts no list, so a bare caret keeps the blank for what is typed next.
    const emptyLine = selectionStart === selectionEnd ? prefix : prefix.trimEnd();
    const lines = value.slice(start, end).split("\n");
    const prefixed = lines.map((line) => (line ? prefix + line : emptyLine)).join("\n");
    return {
      value: value.slice(0, start) + prefixed + value.slice(end),
      caret: selectionEnd + prefixed.length - (end - start),
    };
  };
}

/** What it takes to have one empty line after the text. */
function paragraphBreakAfter(text: string): string {
  if (!text || text.endsWith("\n\n")) return "";
  return text.endsWith("\n") ? "\n" : "\n\n";
}

function insertSection(marker: string): Tool {
  return (selection) => {
    const heading = `${paragraphBreakAfter(selection.value.slice(0, selection.selectionStart))}##${marker} `;
    const { value } = insertTextAtSelection({ ...selection, insertText: `${heading}\n- ` });
    // The section's title is typed first.
    return { value, caret: selection.selectionStart + heading.length };
  };
}

const TOOLS: Record<string, Tool> = {
  heading: insertHeading,
  list: prefixLines("• "),
  quote: prefixLines("> "),
  divider: (selection) => insertTextAtSelection({ ...selection, insertText: "\n—\n" }),
  "kind-added": insertSection("+"),
  "kind-improved": insertSection("^"),
  "kind-fixed": insertSection("!"),
  "kind-notes": insertSection("?"),
};

/** The toolbar's buttons, which write the markup of a post into the composer. */
export function createBoardToolsFeature({ input }: { input: HTMLTextAreaElement }): ButtonActions {
  function applyTool(tool: Tool): void {
    const { value, selectionStart, selectionEnd } = input;
    const edit = tool({ value, selectionStart, selectionEnd });
    focusElement(input);
    writeText(input, edit.value);
    input.setSelectionRange(edit.caret, edit.caret);
    // From here on the edit is treated like typing.
    input.dispatchEvent(new Event("input", { bubbles: true }));
  }

  return Object.fromEntries(Object.entries(TOOLS).map(([name, tool]) => [`board-tool-${name}`, () => applyTool(tool)]));
}
