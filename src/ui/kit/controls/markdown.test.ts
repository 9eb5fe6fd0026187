import { describe, expect, it } from 'vitest';
import { markdownBlocks, renderInlineMarkdown } from './markdown.tsx';

describe('the Markdown of the legal texts', () => {
  it('reads blocks in their order', () => {
    const source =
      '# Terms\n\nFirst line\nsecond line\n- one\n- two\nafter the list\n\n3. Third\n> Note\n---\n| A | B |\n|---|---|\n| 1 | 2 |\n#### not a heading';
    expect(markdownBlocks(source)).toEqual([
      { kind: 'h1', text: 'Terms' },
      { kind: 'paragraph', text: 'First line second line' },
      { kind: 'ul', items: ['one', 'two'] },
      { kind: 'paragraph', text: 'after the list' },
      { kind: 'ol', items: ['Third'] },
      { kind: 'quote', text: 'Note' },
      { kind: 'rule' },
      { kind: 'table', rows: [' A | B ', '---|---', ' 1 | 2 '] },
      { kind: 'paragraph', text: '#### not a heading' },
    ]);
    expect(markdownBlocks('| only a head |')).toEqual([]);
  });

  it('parses inline spans from left to right and leaves other characters alone', () => {
    const drawn = renderInlineMarkdown('See **bold** and `code` *it* **a*').map(part =>
      typeof part === 'object' && part && 'type' in part ? [part.type, (part.props as { children: string }).children] : part,
    );
    expect(drawn).toEqual(['See ', ['strong', 'bold'], ' and ', ['code', 'code'], ' ', ['em', 'it'], ' *', ['em', 'a']]);
  });
});
