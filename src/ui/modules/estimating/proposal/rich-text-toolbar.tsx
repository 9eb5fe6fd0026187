import {
  AlignCenter,
  AlignJustify,
  AlignLeft,
  AlignRight,
  Baseline,
  Bold,
  Highlighter,
  IndentDecrease,
  IndentIncrease,
  Italic,
  List,
  ListOrdered,
  type LucideIcon,
  Redo2,
  RemoveFormatting,
  Strikethrough,
  Underline,
  Undo2,
} from 'lucide-react';
import { MenuButton } from '../../../kit/index.ts';

const FONTS = ['Arial', 'Calibri', 'Helvetica', 'Times New Roman', 'Georgia', 'Tahoma'];
const SIZES = ['9pt', '10pt', '11pt', '12pt', '14pt', '18pt', '24pt'];

const LISTS: { placeholder: string; title: string; command: string; entries: [label: string, value: string][] }[] = [
  {
    placeholder: 'Style…',
    title: 'Heading / paragraph style',
    command: 'formatBlock',
    entries: [
      ['Paragraph', 'p'],
      ['Heading 1', 'h1'],
      ['Heading 2', 'h2'],
      ['Heading 3', 'h3'],
      ['Heading 4', 'h4'],
    ],
  },
  {
    placeholder: 'Font…',
    title: 'Font family',
    command: 'fontName',
    entries: [['Default', 'inherit'], ...FONTS.map((font): [string, string] => [font, font])],
  },
  { placeholder: 'Size…', title: 'Font size', command: 'fontSize', entries: SIZES.map(size => [size, size]) },
];

/**
 * `execCommand('fontSize')` knows only seven fixed sizes. The largest serves as a marker, which is then replaced by the size that was
 * picked.
 */
function setFontSize(frame: Document, size: string): void {
  const unmark = (sizeOf: (element: Element) => string) => {
    for (const element of frame.querySelectorAll<HTMLElement>('[style*="xxx-large"]')) element.style.fontSize = sizeOf(element);
  };
  unmark(element => getComputedStyle(element).fontSize);
  // With nothing selected, the marker appears with the next character that is typed, possibly after a line break.
  frame.oninput = () => unmark(() => size);
  frame.execCommand('fontSize', false, '7');
}

/** With a colour, the control is a colour picker that starts on it. */
type Control = [title: string, Icon: LucideIcon, command: string, colour?: string];

const GROUPS: Control[][] = [
  [
    ['Bold (Ctrl+B)', Bold, 'bold'],
    ['Italic (Ctrl+I)', Italic, 'italic'],
    ['Underline (Ctrl+U)', Underline, 'underline'],
    ['Strikethrough', Strikethrough, 'strikeThrough'],
    ['Text colour', Baseline, 'foreColor', '#000000'],
    ['Highlight colour', Highlighter, 'hiliteColor', '#fef08a'],
  ],
  [
    ['Align left', AlignLeft, 'justifyLeft'],
    ['Center', AlignCenter, 'justifyCenter'],
    ['Align right', AlignRight, 'justifyRight'],
    ['Justify', AlignJustify, 'justifyFull'],
  ],
  [
    ['Bulleted list', List, 'insertUnorderedList'],
    ['Numbered list', ListOrdered, 'insertOrderedList'],
    ['Decrease indent', IndentDecrease, 'outdent'],
    ['Increase indent', IndentIncrease, 'indent'],
  ],
  [
    ['Clear formatting', RemoveFormatting, 'removeFormat'],
    ['Undo (Ctrl+Z)', Undo2, 'undo'],
    ['Redo (Ctrl+Y)', Redo2, 'redo'],
  ],
];

/** Formats the selection of an editable frame. A frame keeps its selection while a menu or a colour picker has the focus. */
export function RichTextToolbar({ frame }: { frame?: Document }) {
  function apply(command: string, value?: string) {
    frame?.execCommand('styleWithCSS', false, 'true');
    if (frame && value && command === 'fontSize') setFontSize(frame, value);
    else frame?.execCommand(command, false, value);
  }
  function focusAndApply(command: string, value?: string) {
    frame?.body.focus({ preventScroll: true });
    apply(command, value);
  }
  const draw = ([title, Icon, command, colour]: Control) =>
    colour ? (
      <label key={title} className="icon-button colour" title={title}>
        <Icon />
        {/* The picker reports no change for the colour that it already shows, so opening it applies that one. */}
        <input
          type="color"
          aria-label={title}
          defaultValue={colour}
          onClick={event => apply(command, event.currentTarget.value)}
          onChange={event => apply(command, event.target.value)}
        />
      </label>
    ) : (
      <button
        key={title}
        type="button"
        className="icon-button"
        title={title}
        aria-label={title}
        onMouseDown={event => event.preventDefault()}
        onClick={() => focusAndApply(command)}
      >
        <Icon />
      </button>
    );
  return (
    <div className="rich-text-toolbar" role="toolbar" aria-label="Formatting">
      {LISTS.map(({ placeholder, title, command, entries }) => (
        <MenuButton
          key={title}
          label={placeholder}
          title={title}
          entries={entries.map(([label, value]) => ({ label, run: () => focusAndApply(command, value) }))}
        />
      ))}
      {GROUPS.map(controls => (
        <span key={controls[0]![0]}>{controls.map(draw)}</span>
      ))}
    </div>
  );
}
