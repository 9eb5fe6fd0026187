import { decodeText } from './csv.ts';

/** Lets the user choose a file of this computer; undefined when none was chosen. */
export function chooseFile(accept: string): Promise<File | undefined> {
  return new Promise(resolve => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept });
    input.addEventListener('cancel', () => resolve(undefined));
    input.addEventListener('change', () => resolve(input.files?.[0]));
    input.click();
  });
}

/** The same, read as text. */
export async function chooseTextFile(accept: string): Promise<string | undefined> {
  const file = await chooseFile(accept);
  return file?.arrayBuffer().then(decodeText, () => {
    throw new Error('Could not read file');
  });
}
