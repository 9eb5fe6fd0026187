import { useEffect } from 'react';
import { api } from '../../api.ts';
import { useAppContext } from '../../kit/data/app-context.ts';
import { dataOf } from '../../kit/data/outcome.ts';
import { stored } from '../../kit/data/stored.ts';

const SEEDED = 'hbk.demoSeeded';

async function seed(): Promise<void> {
  if (String(stored.get<unknown>(SEEDED, '')) === '1') return;
  const { demoRecords } = await import('./demo-records.ts');
  for (const [key, records] of Object.entries(demoRecords(new Date()))) {
    const holdsRecords = Object.keys(stored.get<unknown>(key, '') ?? {}).length > 0;
    // Not through `stored`, which hides a full store: a run that fails is tried again at the next start.
    if (!holdsRecords) localStorage.setItem(key, JSON.stringify(records));
  }
  stored.set(SEEDED, 1);
  await dataOf(api.saveSettings({ demo_seed_pending: '0' }));
}

/** Fills the interface store once on an installation that was prepared for a demonstration with `demo_seed_pending`. */
export function useDemoSeeder(): void {
  const armed = useAppContext().settings['demo_seed_pending'] === '1';
  useEffect(() => {
    if (armed) seed().catch((error: Error) => console.warn('[DemoLocalStorageSeeder] skipped:', error.message));
  }, [armed]);
}
