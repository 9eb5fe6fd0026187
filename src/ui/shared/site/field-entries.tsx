import { Camera, MapPin, Monitor, RefreshCw, Smartphone } from 'lucide-react';
import { useEffect, useState } from 'react';
import { ActionButton, Badge, Banner, Collapsible, useAppContext } from '../../kit/index.ts';
import { cloud, cloudErrorText, cloudFile, cloudText, useAuth } from '../../shell/index.ts';
import {
  type CloudEntry,
  captureTime,
  describeCloudEntry,
  deviceLabel,
  type EntryKind,
  entriesOf,
  photoPath,
  positionText,
} from './cloud-entries.ts';
import './field-entries.css';

const TITLES: Record<EntryKind, string> = {
  daily: 'Daily reports from mobile field crew',
  fieldlog: 'Field crew entries from mobile',
  safety: 'Safety entries from mobile field crew',
  deficiency: 'Deficiency entries from mobile field crew',
};

/** What crews sent from the field for the active project. It shows only while a cloud account is signed in. */
export function FieldEntries({ kind }: { kind: EntryKind }) {
  const { mode, status, accessToken } = useAuth();
  const { project } = useAppContext();
  if (mode === 'offline' || status !== 'authenticated' || !accessToken || !project) return null;
  return <EntriesPanel key={project.id} kind={kind} project={project.id} accessToken={accessToken} />;
}

function EntriesPanel({ kind, project, accessToken }: { kind: EntryKind; project: number; accessToken: string }) {
  const [loaded, setLoaded] = useState<{ entries: CloudEntry[]; error?: string }>();
  const loading = !loaded;
  useEffect(() => {
    if (!loading) return;
    const request = new AbortController();
    cloud(`/v1/field/entries?kind=${kind}&limit=100&projectRef=${project}`, { accessToken, signal: request.signal })
      .then(answer => ({ entries: entriesOf(answer) }))
      .catch(error => ({ entries: [], error: cloudErrorText(error) }))
      .then(result => request.signal.aborted || setLoaded(result));
    return () => request.abort();
  }, [kind, project, accessToken, loading]);

  return (
    <div className="field-entries" data-no-print>
      <Collapsible
        summary={
          <>
            <strong>{TITLES[kind]}</strong>
            {loaded ? <Badge>{loaded.entries.length}</Badge> : <RefreshCw className="turning" aria-label="Loading…" />}
          </>
        }
      >
        <div className="line">
          <p className="quiet grow">Entries submitted from team members on mobile or other desktops.</p>
          <ActionButton
            label="Refresh"
            icon={<RefreshCw className={loading ? 'turning' : ''} />}
            disabled={loading}
            run={() => setLoaded(undefined)}
          />
        </div>
        {loaded?.error !== undefined ? (
          <Banner tone="red" role="alert">
            Couldn't load mobile entries: {loaded.error}
          </Banner>
        ) : (
          loaded?.entries.length === 0 && <p className="quiet">No mobile entries yet for this project + module.</p>
        )}
        {loaded?.entries.map((entry, index) => (
          <EntryRow key={cloudText(entry.id) || index} entry={entry} kind={kind} accessToken={accessToken} />
        ))}
      </Collapsible>
    </div>
  );
}

function EntryRow({ entry, kind, accessToken }: { entry: CloudEntry; kind: EntryKind; accessToken: string }) {
  const payload = entry.payload ?? {};
  const source = cloudText(entry.source);
  const position = positionText(payload.gps);
  const photos = Array.isArray(payload.photoIds) ? payload.photoIds.map(cloudText) : [];
  const paragraphs = [payload.notes, payload.description, payload.workPerformed].map(cloudText).filter(Boolean);
  return (
    <Collapsible
      summary={
        <>
          {source.startsWith('mobile') ? <Smartphone aria-hidden="true" /> : <Monitor aria-hidden="true" />}
          <span className="grow">
            {describeCloudEntry(kind, payload)}
            <span className="line quiet small">
              {deviceLabel(source)}
              {position && (
                <span className="named">
                  <MapPin aria-label="Position" /> {position}
                </span>
              )}
              {photos.length > 0 && (
                <span className="named">
                  <Camera aria-label="Photos" /> {photos.length}
                </span>
              )}
            </span>
          </span>
          <span className="quiet">{captureTime(entry)}</span>
        </>
      }
    >
      {paragraphs.map((paragraph, index) => (
        <p key={index} className="lines-kept">
          {paragraph}
        </p>
      ))}
      {photos.length > 0 && (
        <div className="thumbnails">
          {photos.map((id, index) => (
            <Thumbnail key={`${index} ${id}`} id={id} accessToken={accessToken} />
          ))}
        </div>
      )}
      <details>
        <summary className="quiet">Raw payload</summary>
        <pre>{JSON.stringify(payload, null, 2)}</pre>
      </details>
    </Collapsible>
  );
}

function Thumbnail({ id, accessToken }: { id: string; accessToken: string }) {
  const path = photoPath(id);
  const [address, setAddress] = useState<string>();
  const [failed, setFailed] = useState(!path);
  useEffect(() => {
    if (!path) return;
    const request = new AbortController();
    cloudFile(path, accessToken, request.signal).then(
      photo => request.signal.aborted || setAddress(URL.createObjectURL(photo)),
      () => request.signal.aborted || setFailed(true),
    );
    return () => request.abort();
  }, [path, accessToken]);
  useEffect(() => () => void (address && URL.revokeObjectURL(address)), [address]);
  if (failed) return <span title="The photo could not be loaded">!</span>;
  return address ? <img src={address} alt="Sent from the field" onError={() => setFailed(true)} /> : <span />;
}
