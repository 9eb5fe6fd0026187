import { useEffect } from 'react';
import { recordScreen } from '../../kit/index.ts';
import { AskedTab } from '../../shell/index.ts';
import { resetRfiDraft } from './rfi/draft-dialog.tsx';
import { Rfis } from './rfi/register.tsx';
import { Submittals } from './submittals.ts';
import './submissions.css';

const Registers = recordScreen({ title: 'Submissions', Above: AskedTab, tabs: [Rfis, Submittals] });

export default function Submissions() {
  useEffect(() => resetRfiDraft, []);
  return <Registers />;
}
