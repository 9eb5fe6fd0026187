import { Check, X } from 'lucide-react';
import { idInWords } from '../../../../rules/values/text.ts';
import { useRead } from '../../../kit/index.ts';
import { useAuth, usersApi } from '../../../shell/index.ts';
import { type ModulePermissions, nextPermission } from './permissions.ts';

const LOOKS = { true: 'tone-green', false: 'tone-red', undefined: '' };
const SAID = { true: 'on', false: 'off', undefined: 'not set' };

interface ModuleGridProps {
  value: ModulePermissions;
  onChange: (permissions: ModulePermissions) => void;
  /** Shown instead of the grid until the module list has loaded. */
  waiting?: string;
}

/** A toggle for every module that the cloud service lists. */
export function ModuleGrid({ value, onChange, waiting }: ModuleGridProps) {
  const { accessToken } = useAuth();
  const { data } = useRead(usersApi.modules, accessToken ?? undefined);
  const modules = data?.modules ?? [];
  if (modules.length === 0 && waiting) {
    return (
      <p className="line quiet">
        <span className="spinner" /> {waiting}
      </p>
    );
  }
  return (
    <div className="module-grid">
      {modules.map(id => {
        const state = String(value[id]) as keyof typeof LOOKS;
        return (
          <button
            key={id}
            type="button"
            className={`button ${LOOKS[state]}`}
            aria-label={`${idInWords(id)}: ${SAID[state]}`}
            onClick={() => onChange(nextPermission(value, id))}
          >
            {idInWords(id)}
            {value[id] === true && <Check aria-hidden="true" />}
            {value[id] === false && <X aria-hidden="true" />}
          </button>
        );
      })}
    </div>
  );
}
