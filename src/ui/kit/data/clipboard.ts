/** Copies text to the clipboard. Returns whether it worked; never throws. */
export async function copyToClipboard(text: unknown): Promise<boolean> {
  const copied = String(text ?? '');
  try {
    await navigator.clipboard.writeText(copied);
    return true;
  } catch {
    return copyBySelection(copied);
  }
}

/** The legacy fallback, which also works when the Clipboard API is denied. */
function copyBySelection(text: string): boolean {
  const area = document.createElement('textarea');
  area.value = text;
  area.readOnly = true;
  area.style.cssText = 'position:fixed;top:-9999px;left:-9999px';
  document.body.append(area);
  try {
    area.select();
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    area.remove();
  }
}
