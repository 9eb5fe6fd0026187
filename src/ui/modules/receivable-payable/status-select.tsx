import { act, type Choices, InlineStatusSelect, toast, useMayWrite } from '../../kit/index.ts';

interface StatusSelectProps {
  status: string;
  of: Choices;
  save: (status: string) => Promise<unknown>;
}

/** The status of a claim or a bill, changed in its row. */
export function StatusSelect({ status, of, save }: StatusSelectProps) {
  const change = async (picked: string) => {
    const outcome = await act(() => save(picked), { failed: 'Status update failed' });
    if (outcome.ok) toast.success(`Marked ${picked}`, { duration: 1200 });
    return outcome;
  };
  return (
    <InlineStatusSelect value={status} options={of.options} savingTitle="Saving status…" disabled={!useMayWrite()} onChange={change} />
  );
}
