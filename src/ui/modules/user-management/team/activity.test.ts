import { expect, it } from 'vitest';
import { csvText } from '../../../kit/import-export/csv.ts';
import { activityFigures, activityPaper, sortedActivity } from './activity.ts';

const rows = [
  { userId: 'a', fullName: 'Ada', totalEvents: 9, modulesUsed: 1, lastLoginAt: '2026-04-09' },
  { userId: 'b', email: 'b@north.ca', totalEvents: 80, modulesUsed: 2, modulesList: ['cost-control', 'ar'] },
  { userId: 'c', fullName: 'Cy "the saw" Roy', totalEvents: 80, modulesUsed: 2 },
  { userId: 'd' },
];
const order = (key: Parameters<typeof sortedActivity>[1]['key'], down: boolean) =>
  sortedActivity(rows, { key, down })
    .map(({ userId }) => userId)
    .join('');

it('sorts numbers numerically and texts alphabetically, and is stable', () => {
  expect([order('totalEvents', true), order('totalEvents', false)]).toEqual(['bcad', 'dabc']);
  expect([order('fullName', true), order('fullName', false)]).toEqual(['cabd', 'bdac']);
});

it('names the first of the busiest, and averages over everybody', () => {
  expect(activityFigures(rows)).toEqual({ active: 3, mostActive: 'b@north.ca', topEvents: 80, averageModules: '1.3' });
  expect(activityFigures([{ userId: 'x', fullName: 'Xu' }])).toMatchObject({ active: 0, mostActive: 'Xu', topEvents: 0 });
});

it('writes every cell of the file in quotes', () => {
  const text = csvText(activityPaper(7), rows.slice(1, 3), { quote: 'always', lineEnd: '\r\n' });
  expect(text.split('\r\n')).toEqual([
    '"Name","Email","Last Login","Last Activity","Events (7d)","Modules Used","Modules List"',
    '"","b@north.ca","—","—","80","2","Cost Control; Ar"',
    '"Cy ""the saw"" Roy","","—","—","80","2",""',
  ]);
});
