import { type LucideIcon, MapPin, MessageSquarePlus, MousePointer2, PenLine, Square, Type } from 'lucide-react';
import { type MouseEvent, useRef, useState } from 'react';
import type { Saved } from '../../../../contract/operation.ts';
import { showDialog, useBusy } from '../../../kit/index.ts';
import { draggedShape, markupAt, type Place, TEXT_SIZE } from './markups.ts';
import { CommentDialog, PinDialog } from './note-dialogs.tsx';
import type { Marks } from './use-marks.ts';

export const MARKUP_TOOLS = {
  pointer: { label: 'Select', icon: MousePointer2, cursor: 'default' },
  rect: { label: 'Rectangle', icon: Square, cursor: 'crosshair' },
  text: { label: 'Text', icon: Type, cursor: 'text' },
  path: { label: 'Freehand', icon: PenLine, cursor: 'crosshair' },
  comment: { label: 'Add Comment', icon: MessageSquarePlus, cursor: 'cell' },
  pin: { label: 'Pin Deficiency', icon: MapPin, cursor: 'crosshair' },
} satisfies Record<string, { label: string; icon: LucideIcon; cursor: string }>;

export type MarkupTool = keyof typeof MARKUP_TOOLS;

function placeOf({ clientX, clientY, currentTarget }: MouseEvent): Place {
  const { left, top, width, height } = currentTarget.getBoundingClientRect();
  const fraction = (offset: number, length: number) => (length ? Math.min(1, Math.max(0, offset / length)) : 0);
  return { x: fraction(clientX - left, width), y: fraction(clientY - top, height) };
}

interface TextEntryProps {
  place: Place;
  color: string;
  save(text: string): Promise<boolean>;
  close(): void;
}

/** Enter or leaving the field saves, Escape discards. A text that is refused stays in the field. */
function TextEntry({ place, color, save, close }: TextEntryProps) {
  const [text, setText] = useState('');
  // Removing the field fires a blur event, which must not save the text.
  const isClosed = useRef(false);
  const end = () => {
    isClosed.current = true;
    close();
  };
  const [finish] = useBusy(async () => {
    if (!isClosed.current && (!text.trim() || (await save(text.trim())))) end();
  });
  return (
    <input
      autoFocus
      className="text-entry"
      aria-label="Text"
      style={{ left: `${place.x * 100}%`, top: `${place.y * 100}%`, color }}
      value={text}
      onChange={event => setText(event.target.value)}
      onBlur={finish}
      onKeyDown={({ key }) => (key === 'Enter' ? finish() : key === 'Escape' && end())}
    />
  );
}

/** Previews the shape being dragged. An SVG, so that a mouse move does not repaint a canvas as large as the page. */
function Draft({ tool, places, color }: { tool: MarkupTool; places: Place[]; color: string }) {
  const [start, end] = [places[0]!, places.at(-1)!];
  const outline = tool === 'rect' ? [start, { x: end.x, y: start.y }, end, { x: start.x, y: end.y }, start] : places;
  return (
    <svg viewBox="0 0 1 1" preserveAspectRatio="none" aria-hidden="true">
      <polyline
        points={outline.map(({ x, y }) => `${x},${y}`).join(' ')}
        fill={tool === 'rect' ? `${color}33` : 'none'}
        stroke={color}
        strokeWidth={2}
        vectorEffect="non-scaling-stroke"
      />
    </svg>
  );
}

interface MarkupLayerProps {
  marks: Marks;
  tool: MarkupTool;
  color: string;
  /** The project and location of a deficiency that is entered with a pin. */
  origin: Saved<'deficiency_items'>;
  onComment(): void;
}

/** Takes the mouse over the page for the markup tools. */
export function MarkupLayer({ marks, tool, color, origin, onComment }: MarkupLayerProps) {
  const [drag, setDrag] = useState<{ tool: 'rect' | 'path'; places: Place[] }>();
  const [textPlace, setTextPlace] = useState<Place>();
  if (drag && drag.tool !== tool) setDrag(undefined);

  async function addComment(place: Place, text: string): Promise<boolean> {
    const isSaved = await marks.addMarkup({ type: 'comment', ...place, text, timestamp: Date.now() });
    if (isSaved) onComment();
    return isSaved;
  }

  function press(event: MouseEvent): void {
    // With a text field open, a press only closes it. If a drag is still set, the button was released outside the page, and this
    // press continues the drag.
    if (event.button !== 0 || textPlace || drag) return;
    const place = placeOf(event);
    if (tool === 'pointer') marks.select(markupAt(marks.markups, place)?.id);
    else if (tool === 'rect' || tool === 'path') setDrag({ tool, places: [place] });
    // The other tools open a field, from which the press would take the focus.
    else event.preventDefault();
    if (tool === 'text') setTextPlace(place);
    if (tool === 'comment') void showDialog(close => <CommentDialog save={text => addComment(place, text)} close={close} />);
    if (tool === 'pin') void showDialog(close => <PinDialog origin={origin} pin={id => marks.addPin(place, id)} close={close} />);
  }

  function move(event: MouseEvent): void {
    const place = placeOf(event);
    if (drag) setDrag(now => now && { ...now, places: [...(now.tool === 'rect' ? now.places.slice(0, 1) : now.places), place] });
  }

  function release(event: MouseEvent): void {
    if (!drag || event.button !== 0) return;
    setDrag(undefined);
    const shape = draggedShape(drag.tool, drag.tool === 'rect' ? [...drag.places, placeOf(event)] : drag.places, color);
    if (shape) void marks.addMarkup(shape);
  }

  return (
    <>
      <div
        className="markup-layer"
        role="application"
        aria-label="Sheet"
        style={{ cursor: MARKUP_TOOLS[tool].cursor }}
        onMouseDown={press}
        onMouseMove={move}
        onMouseUp={release}
      >
        {drag && <Draft {...drag} color={color} />}
      </div>
      {textPlace && (
        <TextEntry
          place={textPlace}
          color={color}
          save={text => marks.addMarkup({ type: 'text', ...textPlace, text, color, fs: TEXT_SIZE })}
          close={() => setTextPlace(undefined)}
        />
      )}
    </>
  );
}
