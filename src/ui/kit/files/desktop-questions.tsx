import { useEffect, useState } from 'react';
import type { Notices } from '../../../contract/notices.ts';
import { desktopQuestions, onNotice } from '../../api.ts';
import { Modal } from '../dialogs/overlay.tsx';
import { FileChooser } from './file-chooser.tsx';

type Asked = { box: Notices['desktop:ask'] } | { choice: Notices['desktop:choose'] };

/** Renders the host's message boxes and file dialogs. Mounted once per window, at startup. */
export function DesktopQuestions() {
  const [asked, setAsked] = useState<readonly Asked[]>([]);
  useEffect(() => {
    const ends = [
      onNotice('desktop:ask', box => setAsked(before => [...before, { box }])),
      onNotice('desktop:choose', choice => setAsked(before => [...before, { choice }])),
    ];
    desktopQuestions.draw().catch(() => {});
    return () => {
      for (const end of ends) end();
    };
  }, []);
  return asked.map(question => {
    const { id } = 'box' in question ? question.box : question.choice;
    const answer = (reply: number | string[]) => {
      setAsked(before => before.filter(other => other !== question));
      desktopQuestions.answer(id, reply).catch(() => {});
    };
    return 'box' in question ? (
      <MessageBox key={id} box={question.box} answer={answer} />
    ) : (
      <FileChooser key={id} choice={question.choice} answer={answer} />
    );
  });
}

function MessageBox({ box, answer }: { box: Notices['desktop:ask']; answer: (button: number) => void }) {
  const { title, message, detail, buttons = ['OK'], defaultButton = 0, cancelButton = 0 } = box;
  // As in every dialog, the button that cancels stands at the left.
  const order = [cancelButton, ...[...buttons.keys()].filter(index => index !== cancelButton)];
  return (
    <Modal
      size="sm"
      title={title}
      onClose={() => answer(cancelButton)}
      onConfirm={() => answer(defaultButton)}
      footer={order.map(index => (
        <button key={index} type="button" className={index === defaultButton ? 'button main' : 'button'} onClick={() => answer(index)}>
          {buttons[index]}
        </button>
      ))}
    >
      <div className="stack desktop-question">
        <p className="strong lines-kept">{message}</p>
        {detail && <p className="lines-kept">{detail}</p>}
      </div>
    </Modal>
  );
}
