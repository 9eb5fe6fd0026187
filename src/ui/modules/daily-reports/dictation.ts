import { useEffect, useRef, useState } from 'react';
import { toast } from '../../kit/index.ts';

/** What we use of the browser's speech recognition, which the DOM types do not declare. */
interface Recogniser {
  lang: string;
  continuous: boolean;
  interimResults: boolean;
  maxAlternatives: number;
  onresult: ((event: { results: SpeechRecognitionResultList }) => void) | null;
  onerror: ((event: { error: string }) => void) | null;
  onend: (() => void) | null;
  start(): void;
  stop(): void;
  abort(): void;
}

function platformRecogniser() {
  const platform = window as unknown as Record<string, (new () => Recogniser) | undefined>;
  return platform.SpeechRecognition ?? platform.webkitSpeechRecognition;
}

function discard(recogniser: Recogniser | undefined): void {
  if (recogniser) Object.assign(recogniser, { onresult: null, onerror: null, onend: null }).abort();
}

export function useSpeechDictation() {
  const [listening, setListening] = useState(false);
  const [transcript, setTranscript] = useState('');
  const [failed, setFailed] = useState(false);
  const running = useRef<Recogniser>(undefined);
  useEffect(() => () => discard(running.current), []);

  const reset = () => {
    discard(running.current);
    setListening(false);
    setTranscript('');
  };
  const start = () => {
    const Recognition = platformRecogniser();
    if (!Recognition) return toast.error('Voice input not supported in this browser');
    reset();
    const recogniser = Object.assign(new Recognition(), { lang: 'en-CA', continuous: true, interimResults: true, maxAlternatives: 1 });
    recogniser.onresult = ({ results }) =>
      setTranscript(Array.from(results, result => result[0].transcript + (result.isFinal ? ' ' : '')).join(''));
    recogniser.onerror = ({ error }) => {
      setListening(false);
      if (error === 'aborted') return;
      setFailed(true);
      toast.error(`Voice error: ${error}`);
    };
    recogniser.onend = () => setListening(false);
    running.current = recogniser;
    recogniser.start();
    setListening(true);
  };
  const stop = () => {
    running.current?.stop();
    setListening(false);
  };
  return { supported: Boolean(platformRecogniser()), failed, listening, transcript, setTranscript, start, stop, reset };
}
