import { cloneElement, isValidElement, type ReactElement, type ReactNode, useId } from 'react';

interface FormFieldProps {
  label?: ReactNode;
  error?: string;
  required?: boolean;
  hint?: string;
  wide?: boolean | 'two';
  /** Gets the focus when its form opens, in place of the first field. */
  autoFocus?: boolean;
  children: ReactNode;
}

/** A labelled field with its error or hint beneath. */
export function FormField({ label, error, required, hint, wide, autoFocus, children }: FormFieldProps) {
  const ownId = useId();
  const field = isValidElement(children) ? (children as ReactElement<Record<string, unknown>>) : undefined;
  const id = (field?.props['id'] as string | undefined) ?? ownId;
  const note = error || hint;
  return (
    <div className={`field ${wide === 'two' ? wide : wide ? 'wide' : ''}`} data-autofocus={autoFocus || undefined}>
      {label && (
        <label htmlFor={id}>
          {label}
          {required && (
            <span className="required" aria-hidden="true">
              *
            </span>
          )}
        </label>
      )}
      {field
        ? cloneElement(field, {
            id,
            'aria-describedby': note ? `${id}-desc` : undefined,
            ...(error && { 'aria-invalid': true, error }),
            ...(required && { 'aria-required': true }),
          })
        : children}
      {note && (
        <p id={`${id}-desc`} className={error ? 'error' : 'hint'}>
          {note}
        </p>
      )}
    </div>
  );
}
