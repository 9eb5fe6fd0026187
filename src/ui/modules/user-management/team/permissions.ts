/** Overrides by module: true or false; a missing key inherits from the role. */
export type ModulePermissions = Record<string, boolean>;

/** The next state of a toggle: unset, on, off, unset. */
export function nextPermission(permissions: ModulePermissions, module: string): ModulePermissions {
  const { [module]: now, ...others } = permissions;
  return now === false ? others : { ...others, [module]: now === undefined };
}

/** Invalid data grants nothing. */
export function readPermissions(stored: string | null): ModulePermissions {
  try {
    const read: unknown = JSON.parse(stored ?? '');
    return read && typeof read === 'object' && !Array.isArray(read) ? (read as ModulePermissions) : {};
  } catch {
    return {};
  }
}

export const enabledModules = (permissions: ModulePermissions = {}): number => Object.values(permissions).filter(Boolean).length;

export function permissionsText(permissions: ModulePermissions): string {
  const configured = Object.keys(permissions).length;
  return configured === 0 ? 'No module permissions configured' : `${enabledModules(permissions)} of ${configured} modules enabled`;
}
