import { useState } from 'react';
import { DEFAULT_RADIUS } from '../../../rules/labour/punches.ts';
import { FormField, Modal, NumberInput, type Project, useBusy } from '../../kit/index.ts';
import { setGeofence } from './actions.ts';

export function GeofenceDialog({ project, onClose }: { project: Project; onClose: () => void }) {
  const [radius, setRadius] = useState<number | null>(DEFAULT_RADIUS);
  // With a negative radius, every position would be outside the geofence.
  const wrong = (radius ?? 0) < 0;
  const [save, busy] = useBusy(async () => !wrong && (await setGeofence(project, radius)).ok && onClose());
  return (
    <Modal
      size="sm"
      title="Set Geofence"
      onClose={onClose}
      onConfirm={save}
      confirmLabel="Use Current GPS"
      confirmDisabled={busy}
      busyLabel="Locating…"
    >
      <FormField label="Geofence radius (metres):" error={wrong ? 'The radius must be above 0' : undefined}>
        <NumberInput live value={radius} onChange={setRadius} />
      </FormField>
    </Modal>
  );
}
