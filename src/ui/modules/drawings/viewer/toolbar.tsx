import { ChevronDown, ChevronUp, Eye, EyeOff, MessageSquare, Trash2, Undo2 } from 'lucide-react';
import { useState } from 'react';
import { Input, useMayWrite } from '../../../kit/index.ts';
import { ToolButton } from '../tool-button.tsx';
import { commentsOf } from './comments-panel.tsx';
import { MARKUP_TOOLS, type MarkupTool } from './markup-layer.tsx';
import { MARKUP_COLORS } from './markups.ts';
import type { Marks } from './use-marks.ts';

/** Settings that are kept when another sheet is opened. */
export interface ViewerSettings {
  tool: MarkupTool;
  color: string;
  isContinuous: boolean;
  showsPins: boolean;
  showsComments: boolean;
}

interface SettingsProps {
  settings: ViewerSettings;
  change(changes: Partial<ViewerSettings>): void;
}

export function MarkupTools({ settings, change }: SettingsProps) {
  if (!useMayWrite()) return null;
  return (
    <>
      <hr />
      {(Object.keys(MARKUP_TOOLS) as MarkupTool[]).map(tool => (
        <ToolButton key={tool} {...MARKUP_TOOLS[tool]} pressed={tool === settings.tool} run={() => change({ tool })} />
      ))}
      {Object.entries(MARKUP_COLORS).map(([color, name]) => (
        <button
          key={color}
          type="button"
          className="swatch"
          style={{ color }}
          title={name}
          aria-label={name}
          aria-pressed={color === settings.color}
          onClick={() => change({ color })}
        />
      ))}
    </>
  );
}

export function PageControls({ page, count, onChange }: { page: number; count: number; onChange(page: number): void }) {
  // The field may be empty for a moment, on the way to another number.
  const [isEmpty, setIsEmpty] = useState(false);
  if (count <= 1) return null;
  return (
    <>
      <hr />
      <ToolButton label="Previous page (↑)" icon={ChevronUp} disabled={page === 1} run={() => onChange(page - 1)} />
      <Input
        className="page-number"
        inputMode="numeric"
        title="Page number"
        aria-label="Page number"
        value={isEmpty ? '' : page}
        onFocus={event => event.target.select()}
        onBlur={() => setIsEmpty(false)}
        onChange={({ target: { value } }) => {
          setIsEmpty(value === '');
          if (/^\d+$/.test(value)) onChange(Number(value));
        }}
      />
      <span>/ {count}</span>
      <ToolButton label="Next page (↓)" icon={ChevronDown} disabled={page === count} run={() => onChange(page + 1)} />
    </>
  );
}

export function MarkControls({ marks, settings: { showsPins, showsComments, isContinuous }, change }: SettingsProps & { marks: Marks }) {
  const mayWrite = useMayWrite();
  const { selectedId } = marks;
  const commentCount = commentsOf(marks.markups).length;
  return (
    <>
      {mayWrite && <ToolButton label="Undo (Ctrl+Z)" icon={Undo2} disabled={isContinuous || !marks.canUndo} run={marks.undo} />}
      <ToolButton
        label={showsPins ? 'Hide pins' : 'Show pins'}
        icon={showsPins ? Eye : EyeOff}
        pressed={showsPins}
        run={() => change({ showsPins: !showsPins })}
      />
      <ToolButton
        label={showsComments ? 'Hide comments panel' : 'Show comments panel'}
        icon={MessageSquare}
        pressed={showsComments}
        run={() => change({ showsComments: !showsComments })}
      >
        {commentCount > 0 && <span className="comment-count tone-yellow">{commentCount}</span>}
      </ToolButton>
      {mayWrite && selectedId && <ToolButton label="Delete selected markup" icon={Trash2} run={() => marks.removeMarkup(selectedId)} />}
    </>
  );
}
