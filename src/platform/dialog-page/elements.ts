type Part = Node | string | undefined | false;

/** `make('button', { type: 'button', onclick: go }, 'Go')` */
export function make<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]> = {},
  ...parts: Part[]
): HTMLElementTagNameMap[Tag] {
  const element = Object.assign(document.createElement(tag), properties);
  element.append(...parts.filter(part => part !== undefined && part !== false));
  return element;
}

export function button(text: string, onclick: () => void, className = ''): HTMLButtonElement {
  return make('button', { type: 'button', className, onclick }, text);
}
