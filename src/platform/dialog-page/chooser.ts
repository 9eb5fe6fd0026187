import type { Choice, FolderEntry, FolderView } from '../dialogs.ts';
import type { PageSocket } from '../socket.ts';
import { button, make } from './elements.ts';

const TITLES = { files: 'Open', folder: 'Select Folder', save: 'Save As' };
const ACTIONS = { files: 'Open', folder: 'Select Folder', save: 'Save' };

const sizeText = (bytes = 0) =>
  bytes < 1024 ? `${bytes} B` : bytes < 1_048_576 ? `${Math.round(bytes / 1024)} KB` : `${(bytes / 1_048_576).toFixed(1)} MB`;
const dateText = (changed?: number) =>
  changed ? new Date(changed).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' }) : '';

export function showChooser(socket: PageSocket, { id, ...choice }: Choice & { id: number }): void {
  const { kind, several } = choice;
  let view: FolderView | undefined;
  let chosen: FolderEntry[] = [];
  /** The selection anchor and the keyboard cursor. */
  let anchor = 0;
  let cursor = -1;

  const answer = (paths: string[]) => void socket.call('desktop:answer', id, paths);
  const typed = make('input', { className: 'path', ariaLabel: 'Folder', spellcheck: false });
  const name = make('input', { className: 'name', ariaLabel: 'File name', spellcheck: false });
  const places = make('nav');
  const list = make('div', { className: 'list', tabIndex: 0, role: 'listbox', ariaMultiSelectable: String(several === true) });
  const errorLine = make('p', { className: 'trouble', role: 'alert' });
  const done = button(choice.buttonLabel ?? ACTIONS[kind], () => void finish(), 'main');

  const fail = (error: unknown) => {
    errorLine.textContent = error instanceof Error ? error.message : String(error);
  };

  async function navigate(path?: string): Promise<void> {
    try {
      view = await socket.call<FolderView>('desktop:folder', id, path ?? null);
      chosen = [];
      cursor = -1;
      errorLine.textContent = '';
      typed.value = view.path;
      if (view.proposed !== undefined) name.value = view.proposed;
      const { path: currentPath } = view;
      places.replaceChildren(
        ...view.places.map(place => button(place.name, () => void navigate(place.path), place.path === currentPath ? 'here' : '')),
      );
      list.replaceChildren(...view.entries.map(rowOf));
      if (view.entries.length === 0) list.append(make('p', {}, kind === 'folder' ? 'No folders in here' : 'Nothing to choose in here'));
      list.scrollTop = 0;
      show();
    } catch (error) {
      fail(error);
    }
  }

  const rowOf = (entry: FolderEntry, index: number) =>
    make(
      'div',
      {
        className: entry.folder ? 'folder' : 'file',
        role: 'option',
        onclick: event => choose(index, event),
        ondblclick: () => (entry.folder ? void navigate(entry.path) : void finish()),
      },
      make('span', {}, entry.name),
      make('span', {}, dateText(entry.changed)),
      make('span', {}, entry.folder ? '' : sizeText(entry.size)),
    );

  function choose(index: number, { ctrlKey, metaKey, shiftKey }: { ctrlKey: boolean; metaKey: boolean; shiftKey: boolean }): void {
    const entries = view!.entries;
    const entry = entries[index]!;
    if (several && shiftKey) chosen = entries.slice(Math.min(anchor, index), Math.max(anchor, index) + 1).filter(item => !item.folder);
    else if (several && (ctrlKey || metaKey)) chosen = chosen.includes(entry) ? chosen.filter(item => item !== entry) : [...chosen, entry];
    else chosen = [entry];
    if (!shiftKey) anchor = index;
    cursor = index;
    if (kind === 'save' && !entry.folder) name.value = entry.name;
    show();
  }

  function show(): void {
    view?.entries.forEach((entry, index) => {
      list.children[index]!.ariaSelected = String(chosen.includes(entry));
    });
    done.disabled = kind === 'files' && chosen.length === 0;
  }

  /** A folder that is selected is entered, unless a folder is what was asked for. */
  async function finish(): Promise<void> {
    const [first] = chosen;
    if (kind === 'folder') return answer([first?.path ?? view!.path]);
    if (first?.folder) return navigate(first.path);
    if (kind === 'files') return answer(chosen.filter(item => !item.folder).map(item => item.path));
    if (!name.value.trim()) return name.focus();
    try {
      const { path, is } = await socket.call<{ path: string; is: string }>('desktop:look', id, view!.path, name.value.trim());
      if (is === 'folder') return navigate(path);
      if (is !== 'file') return answer([path]);
      question(`A file named "${path.split(/[\\/]/).pop()}" is already there. Replace it?`, 'Replace', () => answer([path]));
    } catch (error) {
      fail(error);
    }
  }

  function question(text: string, action: string, onSubmit: (value: string) => void, field?: HTMLInputElement): void {
    const close = () => panel.remove();
    const confirm = () => {
      close();
      onSubmit(field?.value ?? '');
    };
    const yes = button(action, confirm, 'main');
    const panel = make('dialog', { onclose: close }, make('p', {}, text), field, make('footer', {}, button('Cancel', close), yes));
    field?.addEventListener('keydown', event => event.key === 'Enter' && confirm());
    document.body.append(panel);
    panel.showModal();
    (field ?? yes).focus();
  }

  const newFolder = () =>
    question(
      'Name of the new folder',
      'Create',
      text =>
        void socket
          .call<string>('desktop:new-folder', id, view!.path, text)
          .then(path => navigate(path))
          .catch(fail),
      make('input', { value: 'New folder', ariaLabel: 'Name of the new folder' }),
    );

  typed.onkeydown = event => {
    if (event.key === 'Enter') void navigate(typed.value);
  };
  name.onkeydown = event => {
    if (event.key !== 'Enter') return;
    chosen = [];
    void finish();
  };
  list.onkeydown = event => {
    const entries = view?.entries ?? [];
    const step = { ArrowDown: 1, ArrowUp: -1, PageDown: 10, PageUp: -10, Home: -entries.length, End: entries.length }[event.key];
    if (step !== undefined && entries.length > 0) {
      event.preventDefault();
      const next = Math.min(entries.length - 1, Math.max(0, cursor + step));
      choose(next, event);
      list.children[next]!.scrollIntoView({ block: 'nearest' });
    } else if (event.key === 'Enter') void finish();
    else if (event.key === 'Backspace' && view?.parent) void navigate(view.parent);
  };
  window.onkeydown = event => {
    if (event.key === 'Escape' && !document.querySelector('dialog')) answer([]);
  };

  document.title = choice.title ?? TITLES[kind];
  const kinds = choice.filters?.map(filter => filter.name).join(', ');
  document.body.replaceChildren(
    make(
      'main',
      { className: 'chooser' },
      make(
        'header',
        {},
        button('Up', () => void (view?.parent && navigate(view.parent))),
        typed,
        button('New Folder', newFolder),
      ),
      places,
      list,
      make(
        'footer',
        {},
        kind === 'save' && make('label', {}, 'File name', name),
        make('span', { className: 'kinds' }, kind === 'folder' ? '' : (kinds ?? '')),
        errorLine,
        button('Cancel', () => answer([])),
        done,
      ),
    ),
  );
  void navigate().then(() => {
    const field = kind === 'save' ? name : list;
    field.focus();
    // Select the name without its extension.
    if (kind === 'save') name.setSelectionRange(0, name.value.replace(/\.\w+$/, '').length);
  });
}
