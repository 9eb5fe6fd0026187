import type { MessageBox } from '../desktop.ts';
import type { Choice } from '../dialogs.ts';
import { openSocket } from '../socket.ts';
import { showChooser } from './chooser.ts';
import { button, make } from './elements.ts';

/** The fallback page for message boxes and file dialogs, used when no application window can render them. */
const socket = openSocket();

function showBox({ id, ...box }: MessageBox & { id: number }): void {
  const { buttons = ['OK'], defaultButton = 0, cancelButton = 0 } = box;
  const answer = (pressed: number) => void socket.call('desktop:answer', id, pressed);
  document.title = box.title;
  const drawn = buttons.map((text, index) => button(text, () => answer(index), index === defaultButton ? 'main' : ''));
  document.body.replaceChildren(
    make(
      'main',
      { className: `box ${box.kind ?? 'info'}` },
      make('h1', {}, box.message),
      make('p', { className: 'detail' }, box.detail ?? ''),
      make('footer', {}, ...drawn),
    ),
  );
  drawn[defaultButton]?.focus();
  window.onkeydown = event => {
    if (event.key === 'Escape') answer(cancelButton);
  };
}

socket.on('desktop:ask', showBox);
socket.on('desktop:choose', (choice: Choice & { id: number }) => showChooser(socket, choice));
void socket.call('desktop:draws');
