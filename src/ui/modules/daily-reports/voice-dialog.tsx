import { Mic, MicOff } from 'lucide-react';
import { ActionButton, Banner, Details, FormField, Modal, Textarea, toast, useUnsaved } from '../../kit/index.ts';
import { useSpeechDictation } from './dictation.ts';
import { type DetectedFields, parseVoiceReport, VOICE_FIELDS } from './voice-report.ts';

const EXAMPLE =
  '12 workers on site today. We poured the level 3 slab and installed rebar on level 4. Materials delivered: 200 bags of cement. Equipment: crane and concrete pump. No delays. No safety incidents.';

export function VoiceReportDialog({ onClose, onApply }: { onClose: () => void; onApply: (fields: DetectedFields) => void }) {
  const { supported, failed, listening, transcript, setTranscript, start, stop, reset } = useSpeechDictation();
  const mayDiscard = useUnsaved(transcript !== '');
  const cancel = async () => (await mayDiscard()) && onClose();
  const fields = parseVoiceReport(transcript);
  const detected = Object.entries(fields).map(([key, value]) => [VOICE_FIELDS[key as keyof DetectedFields], value]);
  // A browser may offer recognition and still have no microphone, or no speech service behind it.
  const typed = !supported || (failed && !listening);
  const apply = () => {
    if (detected.length === 0) return;
    onApply(fields);
    onClose();
    toast.success('Voice report applied — review and save');
  };
  return (
    <Modal
      title="Voice Field Report"
      onClose={cancel}
      onConfirm={apply}
      footer={
        <>
          <ActionButton label="Cancel" run={cancel} />
          <ActionButton tone="main" label="Apply to Report" disabled={detected.length === 0} run={apply} />
        </>
      }
    >
      <div className="stack">
        {!supported && (
          <Banner tone="yellow">Voice input requires Chrome or Edge. Paste your notes in the transcript box below as a fallback.</Banner>
        )}
        <div className="line">
          <ActionButton
            label={listening ? 'Stop Recording' : 'Start Recording'}
            icon={listening ? <MicOff /> : <Mic />}
            run={listening ? stop : start}
          />
          {transcript && <ActionButton tone="quiet" label="Clear" run={reset} />}
          <span role="status" className={listening ? 'text-red' : 'quiet'}>
            {listening ? 'Recording…' : 'Tap mic to start'}
          </span>
        </div>
        {(typed || transcript) && (
          <FormField label="Transcript">
            <Textarea
              rows={4}
              className={listening ? 'wrong' : ''}
              readOnly={!typed}
              value={transcript}
              onChange={event => setTranscript(event.target.value)}
            />
          </FormField>
        )}
        {!transcript && (
          <p className="quiet">
            Speak naturally. Example: <i>“{EXAMPLE}”</i>
          </p>
        )}
        {detected.length > 0 && <Details title="Detected Fields" of={Object.fromEntries(detected)} />}
      </div>
    </Modal>
  );
}
