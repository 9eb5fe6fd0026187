import { Trash2, X } from 'lucide-react';
import { localExactDateAndTime } from '../../../../rules/values/dates.ts';
import { ActionButton, useMayWrite } from '../../../kit/index.ts';
import type { Markup } from './markups.ts';

export const commentsOf = (markups: Markup[]) => markups.flatMap(({ id, shape }) => (shape.type === 'comment' ? { ...shape, id } : []));

interface CommentsPanelProps {
  markups: Markup[];
  onDelete(id: string): unknown;
  onClose(): void;
}

export function CommentsPanel({ markups, onDelete, onClose }: CommentsPanelProps) {
  const mayWrite = useMayWrite();
  const comments = commentsOf(markups);
  return (
    <section className="comments-panel" aria-label="Comments">
      <header>
        <h3>Comments ({comments.length})</h3>
        <ActionButton iconOnly label="Close" icon={<X />} run={onClose} />
      </header>
      {comments.length === 0 && (
        <p className="quiet">
          No comments yet. Select the <b>Comment</b> tool and click anywhere on the drawing.
        </p>
      )}
      {comments.map(({ id, text, timestamp }) => (
        <article key={id}>
          <div>
            <p className="lines-kept">{text}</p>
            {timestamp ? <small className="quiet">{localExactDateAndTime(timestamp)}</small> : null}
          </div>
          {mayWrite && <ActionButton iconOnly tone="danger" label="Delete comment" icon={<Trash2 />} run={() => onDelete(id)} />}
        </article>
      ))}
    </section>
  );
}
