import type { ReactNode } from 'react';

type Block =
  | { kind: 'paragraph' | 'quote' | 'h1' | 'h2' | 'h3'; text: string }
  | { kind: 'rule' }
  | { kind: 'ol' | 'ul'; items: string[] }
  | { kind: 'table'; rows: string[] };

const HEADINGS = ['h1', 'h2', 'h3'] as const;

/** Headings, paragraphs, quotations, lists, tables and rules: as much Markdown as the legal texts use. */
export function markdownBlocks(source: string): Block[] {
  const blocks: Block[] = [];
  let paragraph: string[] = [];
  let list: { kind: 'ol' | 'ul'; items: string[] } | undefined;
  let table: string[] | undefined;

  const endTable = () => {
    // A table needs at least two lines: the second separates the header from the rows.
    if (table && table.length > 1) blocks.push({ kind: 'table', rows: table });
    table = undefined;
  };
  const endParagraph = () => {
    if (paragraph.length > 0) blocks.push({ kind: 'paragraph', text: paragraph.join(' ') });
    paragraph = [];
  };
  const endList = () => {
    if (list) blocks.push(list);
    list = undefined;
  };
  const end = () => {
    endParagraph();
    endList();
  };
  const single = (block: Block) => {
    end();
    blocks.push(block);
  };
  const item = (kind: 'ol' | 'ul', text: string) => {
    endParagraph();
    if (list?.kind !== kind) endList();
    list ??= { kind, items: [] };
    list.items.push(text);
  };

  for (const line of source.split('\n').map(raw => raw.trimEnd())) {
    if (line.length > 1 && line.startsWith('|') && line.endsWith('|')) {
      end();
      table ??= [];
      table.push(line.slice(1, -1));
      continue;
    }
    endTable();
    const heading = /^(#{1,3}) (.*)/.exec(line);
    const numbered = /^\d+\.\s(.*)/.exec(line);
    if (!line.trim()) end();
    else if (heading) single({ kind: HEADINGS[heading[1]!.length - 1]!, text: heading[2]! });
    else if (line.startsWith('---')) single({ kind: 'rule' });
    else if (line.startsWith('> ')) single({ kind: 'quote', text: line.slice(2) });
    else if (numbered) item('ol', numbered[1]!);
    else if (line.startsWith('- ')) item('ul', line.slice(2));
    else {
      endList();
      paragraph.push(line);
    }
  }
  end();
  endTable();
  return blocks;
}

export const splitTableRow = (row: string): string[] => row.split('|').map(cell => cell.trim());

const SPAN = /\*\*([^*]+)\*\*|\*([^*]+)\*|`([^`]+)`/g;

/** Bold, italic and code spans; everything else is plain text. */
export function renderInlineMarkdown(text: string): ReactNode[] {
  const parts: ReactNode[] = [];
  let from = 0;
  for (const found of text.matchAll(SPAN)) {
    const [whole, bold, italic, code] = found;
    if (found.index > from) parts.push(text.slice(from, found.index));
    const key = found.index;
    parts.push(bold ? <strong key={key}>{bold}</strong> : italic ? <em key={key}>{italic}</em> : <code key={key}>{code}</code>);
    from = found.index + whole.length;
  }
  if (from < text.length) parts.push(text.slice(from));
  return parts;
}

export const SimpleMarkdown = ({ source }: { source: string }) => (
  <div className="markdown">{markdownBlocks(source).map((block, index) => drawn(block, index))}</div>
);

function drawn(block: Block, key: number): ReactNode {
  switch (block.kind) {
    case 'rule':
      return <hr key={key} />;
    case 'ol':
    case 'ul': {
      const List = block.kind;
      return (
        <List key={key}>
          {block.items.map((item, index) => (
            <li key={index}>{renderInlineMarkdown(item)}</li>
          ))}
        </List>
      );
    }
    case 'table': {
      const [head, , ...body] = block.rows.map(splitTableRow);
      return (
        <table key={key}>
          <thead>
            <tr>
              {head!.map((cell, index) => (
                <th key={index}>{renderInlineMarkdown(cell)}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {body.map((cells, row) => (
              <tr key={row}>
                {cells.map((cell, index) => (
                  <td key={index}>{renderInlineMarkdown(cell)}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      );
    }
    default: {
      const Tag = block.kind === 'paragraph' ? 'p' : block.kind === 'quote' ? 'blockquote' : block.kind;
      return <Tag key={key}>{renderInlineMarkdown(block.text)}</Tag>;
    }
  }
}
