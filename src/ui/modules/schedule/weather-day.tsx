import { useEffect } from 'react';
import type { Id } from '../../../contract/operation.ts';
import { todayIso } from '../../../rules/values/dates.ts';
import { plural } from '../../../rules/values/text.ts';
import { num } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';
import { api } from '../../api.ts';
import { act, date, type Field, Fields, Modal, number, text, useAppContext, useForm } from '../../kit/index.ts';

type WeatherDay = Row<'weather_days'>;

const FIELDS: Field<WeatherDay>[] = [
  date('weather_date', 'Weather date', { required: 'Pick a date' }),
  number('impact_days', 'Impact (days)', { whole: true }),
  text('reason', 'Reason / notes', { rows: 2, placeholder: 'e.g. Heavy rain — concrete pour cancelled' }),
];

export function WeatherDayDialog({ projectId, onClose }: { projectId: Id; onClose: () => void }) {
  const form = useForm<WeatherDay>(
    { weather_date: todayIso(), impact_days: 1 },
    {
      fields: FIELDS,
      closed: onClose,
      save({ weather_date, reason, impact_days }) {
        const day = {
          project_id: projectId,
          weather_date: weather_date!,
          reason: reason ?? '',
          impact_days: Math.max(1, num(impact_days)),
        };
        return act(() => api.logWeatherDay(day), {
          done: ({ tasks_shifted }) => `Weather day logged — ${plural(tasks_shifted, 'task')} shifted`,
          failed: () => 'Failed to log weather day',
        });
      },
    },
  );
  const isOtherProject = useAppContext().project?.id !== projectId;
  useEffect(() => {
    if (isOtherProject) onClose();
  });
  return (
    <Modal
      size="sm"
      title="Log Weather Day"
      disableBackdropClose={false}
      onClose={() => void form.close()}
      onConfirm={() => void form.save()}
      confirmLabel="Log & Shift"
      busyLabel="Shifting…"
      confirmDisabled={form.saving}
    >
      <div className="stack">
        <p className="quiet">
          Every in-progress task whose date range includes the weather date will have its finish date shifted by the impact days. Completed
          tasks and tasks outside the window are not affected. The log is preserved for audit (claims, COs, schedule variance reports).
        </p>
        <Fields form={form} of={FIELDS} />
      </div>
    </Modal>
  );
}
