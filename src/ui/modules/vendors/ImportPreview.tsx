import { plural } from '../../../rules/text.ts';
import { Banner, Modal, Table, useBusy } from '../../kit/index.ts';
import { importVendors, type VendorFile } from './import.ts';

const COLUMNS = [
  { key: 'name' as const, label: 'Company Name' },
  { key: 'trades' as const, label: 'Trade' },
  { key: 'phone' as const, label: 'Phone' },
  { key: 'email' as const, label: 'Email' },
  { key: 'city' as const, label: 'City' },
  { key: 'province' as const, label: 'Province' },
  { key: 'wsib_account' as const, label: 'WSIB Account' },
];

/** What a file holds, before anything is stored. */
export function ImportPreview({ file: { vendors, errors }, onClose }: { file: VendorFile; onClose: () => void }) {
  const [run, importing] = useBusy(async () => {
    await importVendors(vendors);
    onClose();
  });
  return (
    <Modal
      title="Import Vendors from CSV"
      onClose={onClose}
      onConfirm={vendors.length > 0 ? run : undefined}
      confirmLabel={`Import ${plural(vendors.length, 'Vendor')}`}
      confirmDisabled={importing}
      busyLabel="Importing…"
    >
      <div className="stack">
        {errors.length > 0 && (
          <Banner tone="red" role="alert">
            <div>
              <strong>Validation errors ({errors.length}) — these rows will be skipped:</strong>
              {errors.map(({ row, field, message }) => (
                <p key={row}>
                  Row {row}: [{field}] {message}
                </p>
              ))}
            </div>
          </Banner>
        )}
        {vendors.length === 0 ? (
          <p>No valid rows found in the CSV file.</p>
        ) : (
          <>
            <p>{plural(vendors.length, 'vendor')} ready to import:</p>
            <Table columns={COLUMNS} data={vendors} />
          </>
        )}
      </div>
    </Modal>
  );
}
