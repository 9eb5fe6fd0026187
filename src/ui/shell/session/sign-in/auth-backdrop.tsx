import type { ReactNode } from 'react';
import './sign-in.css';

/** The whole window while nobody is signed in: the product's name over a card that holds the screen. */
export const AuthBackdrop = ({ children }: { children: ReactNode }) => (
  <div className="auth">
    <div className="auth-sky" aria-hidden="true">
      <i />
      <i />
      <i />
    </div>
    <main>
      <div className="auth-brand">
        <ProductMark />
        Tessaline
      </div>
      <section className="auth-card">{children}</section>
    </main>
  </div>
);

export const ProductMark = () => (
  <svg viewBox="50 38 156 180" strokeLinejoin="round" strokeWidth="6" aria-hidden="true">
    <path d="M128 46 199 87 128 128 57 87Z" fill="#93c5fd" stroke="#93c5fd" />
    <path d="M57 103 120 139.5V210L57 173.5Z" fill="#3b82f6" stroke="#3b82f6" />
    <path d="M199 103 136 139.5V210L199 173.5Z" fill="#f59e0b" stroke="#f59e0b" />
  </svg>
);

export const LoadingCard = ({ text = 'Loading…' }: { text?: string }) => (
  <p className="auth-loading" role="status">
    <span className="spinner" />
    {text}
  </p>
);
