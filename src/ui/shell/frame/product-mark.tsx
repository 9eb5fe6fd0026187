export const ProductMark = () => (
  <svg viewBox="50 38 156 180" strokeLinejoin="round" strokeWidth="6" aria-hidden="true">
    <path d="M128 46 199 87 128 128 57 87Z" fill="#93c5fd" stroke="#93c5fd" />
    <path d="M57 103 120 139.5V210L57 173.5Z" fill="#3b82f6" stroke="#3b82f6" />
    <path d="M199 103 136 139.5V210L199 173.5Z" fill="#f59e0b" stroke="#f59e0b" />
  </svg>
);
