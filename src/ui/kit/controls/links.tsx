/** Starts the system's telephone program; a dash without a number. */
export const PhoneLink = ({ number }: { number: string | null | undefined }) => (number ? <a href={`tel:${number}`}>{number}</a> : '—');

/** Starts the system's mail program; a dash without an address. */
export const EmailLink = ({ address }: { address: string | null | undefined }) =>
  address ? <a href={`mailto:${address}`}>{address}</a> : '—';
