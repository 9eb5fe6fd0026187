import { Camera, ImageOff, Trash2, Upload } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { Saved } from '../../../contract/operation.ts';
import type { ListedPhoto } from '../../../contract/site.ts';
import { countOf, searchable, wholePercent } from '../../../rules/values/values.ts';
import { api } from '../../api.ts';
import {
  ActionButton,
  Badge,
  choice,
  EmptyState,
  type Form,
  FormDialog,
  type FormHost,
  figure,
  number,
  option,
  type RecordList,
  register,
  text,
  useDrawsEveryRow,
  useGrowingList,
  useMayWrite,
  useRead,
} from '../../kit/index.ts';
import { choosePhoto } from './upload.ts';
import './site-photos.css';

type Gallery = RecordList<ListedPhoto, { rows: ListedPhoto[]; shown: ListedPhoto[] }>;

const isGeotagged = (photo: ListedPhoto) => Boolean(Number(photo.gps_lat));

/** The form below the picture. Only this dialog reads a stored photo at full size. */
const PhotoDialog: FormHost<
  Pick<Form<ListedPhoto>, 'draft' | 'readOnly' | 'changed' | 'saving' | 'problems' | 'save' | 'close'>
> = props => {
  const draft: Saved<'site_photos'> = props.form.draft;
  const { data: whole } = useRead(api.getSitePhoto, draft.id);
  const picture = draft.photo_path || whole?.photo_path;
  return (
    <FormDialog {...props}>
      <img className="site-photo-preview" src={picture || undefined} alt="" />
      {props.children}
    </FormDialog>
  );
};

/** Loaded and rendered only while its tile is visible, so that a long gallery opens at once and uses little memory. */
function Thumbnail({ id }: { id: number }) {
  const frame = useRef<HTMLSpanElement>(null);
  const [inSight, setInSight] = useState(false);
  useEffect(() => {
    const observer = new IntersectionObserver(entries => setInSight(entries.at(-1)!.isIntersecting));
    observer.observe(frame.current!);
    return () => observer.disconnect();
  }, []);
  const isPrinting = useDrawsEveryRow();
  const { data: picture, loading } = useRead(api.getSitePhotoThumbnail, inSight || isPrinting ? id : undefined);
  return (
    <span ref={frame} className="picture">
      {picture ? <img src={picture} alt="" /> : inSight && !loading && <ImageOff />}
    </span>
  );
}

function Tiles({ list }: { list: Gallery }) {
  const mayWrite = useMayWrite();
  const { rows, shown } = list.context;
  const { drawn, refAt } = useGrowingList(shown);
  if (shown.length === 0) {
    const first = 'No photos yet — click Upload to add the first site photo. GPS is read from EXIF automatically.';
    return <EmptyState icon={<Camera />} title={rows.length === 0 ? first : 'No photos match the current filters.'} />;
  }
  return (
    <ul className="site-photos">
      {drawn.map((photo, index) => (
        <li key={photo.id} ref={refAt(index)}>
          <button type="button" onClick={() => list.edit(photo)}>
            <Thumbnail id={photo.id} />
            <span className="marks">
              {Boolean(photo.is_360) && <Badge tone="purple">360°</Badge>}
              {isGeotagged(photo) && <Badge tone="green">GPS</Badge>}
            </span>
            <strong className="cut">{photo.scope || 'Untagged'}</strong>
            <span className="cut quiet small">
              {photo.phase || '—'} · {photo.taken_at?.slice(0, 10) || '—'}
            </span>
          </button>
          {mayWrite && <ActionButton iconOnly tone="danger" label="Delete" icon={<Trash2 />} run={() => list.remove(photo)} />}
        </li>
      ))}
    </ul>
  );
}

export default register(
  { list: api.getSitePhotos, save: api.saveSitePhoto, remove: api.deleteSitePhoto },
  {
    title: 'Site Photos',
    line: 'Geotagged photo log · 360 / pano support · Filter by scope & phase',
    host: PhotoDialog,
    fields: [
      text('scope', 'Scope', { placeholder: 'EIFS, ACM, Glazing…' }),
      text('phase', 'Phase', { placeholder: 'Framing, Rough-in, Finish…' }),
      text('tags', 'Tags (comma-separated)', { placeholder: 'leak, change-order, defect', wide: true }),
      number('gps_lat', 'GPS lat'),
      number('gps_lon', 'GPS lon'),
      text('taken_at', 'Taken at'),
      choice('is_360', 'Type', () => [option(0, 'Standard photo'), option(1, '360 / panorama')]),
      text('notes', 'Notes', { rows: 2 }),
    ],
    columns: [],
    views: { Photos: list => <Tiles list={list} /> },
    figures: ({ rows }) => [
      figure('Total Photos', rows.length),
      figure('Geotagged', countOf(rows, isGeotagged), { sub: `${wholePercent(countOf(rows, isGeotagged), rows.length)}%`, tone: 'green' }),
      figure(
        '360 / Pano',
        countOf(rows, photo => photo.is_360),
      ),
      figure(
        'Tagged',
        countOf(rows, photo => photo.tags),
      ),
    ],
    filters: { phase: 'All phases', scope: 'All scopes' },
    search: (photo, typed) => searchable([photo.notes, photo.tags, photo.scope, photo.phase].join(' ')).includes(typed),
    buttons: [
      {
        label: 'Upload',
        icon: <Upload />,
        main: true,
        async run(_photos, list) {
          const photo = await choosePhoto();
          if (photo) list.add(photo);
        },
      },
    ],
    texts: {
      add: 'New Site Photo',
      addButton: '',
      edit: 'Edit Photo',
      search: 'Search tags / notes…',
      added: 'Photo saved',
      updated: 'Photo saved',
      notSaved: 'Save failed',
      deleted: '',
      remove: { title: 'Delete photo?', danger: true },
    },
  },
);
