/** The report's fields that a transcript can fill, in the order in which they are looked for. */
export const VOICE_FIELDS = {
  crew_count: 'Crew Count',
  work_performed: 'Work Performed',
  delays: 'Delays',
  incidents: 'Safety Incidents',
  materials_used: 'Materials Delivered',
  equipment_used: 'Equipment on Site',
};

export type DetectedFields = Partial<Record<keyof typeof VOICE_FIELDS, string>>;

/** A pattern in which a blank stands for any white space. */
const phrase = (source: string, flags = 'i') => new RegExp(source.replaceAll(' ', '\\s+'), flags);

const PEOPLE = 'workers?|guys|people|labou?rers?';
const REST = '[^.!]*';

const CREW = phrase(`(?:crew(?: count(?: is)?| of| was)?|had) (\\d+)|(\\d+) (?:${PEOPLE}|trades?)`);
const CREW_FALLBACK = phrase(`\\b(\\d+) (?:${PEOPLE}|crew members?|hands?)`);
const CREW_SENTENCE = phrase(`\\d+ (?:${PEOPLE}|crew members?) (?:on site|today)[.,]?\\s*`, 'gi');
const OPENING = phrase('^(?:today|this morning|this afternoon|on site) we ');
const INCIDENTS = 'safety incident|near miss';
/** A later sentence with an incident is left out from its start, since it goes to the incidents as a whole. */
const END_OF_WORK = phrase(
  `materials? delivered|equipment on site|visitor|delay|(?<=[.!] )${REST}(?:${INCIDENTS})|${INCIDENTS}|no delay|no safety`,
);
const NO_DELAYS = phrase('\\bno delays?\\b');
const DELAY = phrase('\\bdelay[^.!]+');
const NO_INCIDENTS = phrase('\\b(?:no (?:safety )?incidents?|all clear|no injuries)\\b', 'gi');
const INCIDENT = phrase(`\\b(?:${INCIDENTS}|injury|injured|hazard)`);
const MATERIALS = phrase(`\\bmaterials? (?:delivered|received|arrived)(${REST})`);
const EQUIPMENT = phrase(`\\bequipment (?:on site|present|today)(${REST})`);

const capitalizeFirst = (text = '') => text.charAt(0).toUpperCase() + text.slice(1);

function crewCount(text: string): string {
  const match = CREW.exec(text) ?? CREW_FALLBACK.exec(text);
  const count = Number(match?.[1] ?? match?.[2]);
  return count >= 1 && count < 500 ? String(count) : '';
}

function workPerformed(transcript: string): string {
  const text = transcript.replace(CREW_SENTENCE, '').replace(OPENING, '').trim();
  const end = text.search(END_OF_WORK);
  const work =
    end < 0
      ? text
      : text
          .slice(0, end)
          .replace(/\.\s+$/, '')
          .trim()
          .replace(/[,.]$/, '');
  return work.length > 5 ? work : '';
}

/** The rest of the sentence after a phrase, or after the colon if there is one. */
function listedAfter(pattern: RegExp, text: string): string {
  const rest = pattern.exec(text)?.[1] ?? '';
  return rest.slice(rest.indexOf(':') + 1);
}

/** Each sentence that names an incident, as a whole, since it may deny it: "No injuries or near misses". */
function safetyIncidents(transcript: string): string | undefined {
  const withoutDenials = (sentence: string) => sentence.replace(NO_INCIDENTS, '');
  const named = transcript.split(/[.!](?!\d)/).filter(sentence => INCIDENT.test(withoutDenials(sentence)));
  if (named.length > 0) return named.map(sentence => sentence.trim()).join('. ');
  return withoutDenials(transcript) === transcript ? undefined : 'No incidents.';
}

/** Finds the fields of a daily report in what was dictated, by fixed phrases. */
export function parseVoiceReport(transcript: string): DetectedFields {
  if (transcript.trim().length <= 10) return {};
  const text = transcript.toLowerCase();
  const found: DetectedFields = {
    crew_count: crewCount(text),
    work_performed: workPerformed(transcript),
    delays: NO_DELAYS.test(text) ? 'No delays.' : DELAY.exec(text)?.[0],
    incidents: safetyIncidents(transcript),
    materials_used: listedAfter(MATERIALS, text),
    equipment_used: listedAfter(EQUIPMENT, text),
  };
  const fields = Object.entries(found).map(([key, value]) => [key, capitalizeFirst(value?.trim())]);
  return Object.fromEntries(fields.filter(([, value]) => value));
}

/** Work performed is added to what the report holds; every other field is replaced. */
export function mergeVoiceReport({ crew_count, work_performed, ...texts }: DetectedFields, earlierWork: string | null | undefined) {
  return {
    ...texts,
    ...(crew_count && { crew_count: Number(crew_count) }),
    ...(work_performed && { work_performed: [earlierWork?.trim(), work_performed].filter(Boolean).join('\n') }),
  };
}
