/** A labelled value that cannot be edited; a long one is cut, with the whole as its tooltip. */
export const Fact = ({ label, value }: { label: string; value: string }) => (
  <dl className="box fact">
    <dt className="quiet small">{label}</dt>
    <dd className="cut strong" title={value}>
      {value}
    </dd>
  </dl>
);
