import { createContext, useContext, useEffect } from 'react';
import { create } from 'zustand';
import type { LegalDocument } from '../../../contract/files.ts';
import { readWorkOfOthers } from '../../kit/data/read.ts';
import { isModuleId, type ModuleId } from './registry.ts';

/** Parameters for a module that is being opened: a tab, a form, or a record to start from. */
export interface ModuleRequest {
  action?: string;
  tab?: string;
  [detail: string]: unknown;
}

/** The window's own dialogs: one at a time. */
export type WindowDialog = 'diagnostics' | 'shortcuts' | 'project-documents' | LegalDocument;

interface WindowState {
  activeModule: ModuleId;
  request?: { module: ModuleId; asked: ModuleRequest };
  searchOpen: boolean;
  dialog?: WindowDialog;
  /** When settings were last saved from this window, in milliseconds. */
  savedAt?: number;
}

export const useWindowState = create<WindowState>(() => ({ activeModule: 'landing', searchOpen: false }));

/**
 * Shows a module. The request is kept until the module has mounted and is delivered once. It is dropped when the user goes elsewhere
 * first, so that no form opens by itself on a later visit. Unknown ids are ignored.
 */
export function openModule(id: string, request?: ModuleRequest): void {
  if (!isModuleId(id)) return;
  useWindowState.setState(({ request: waiting }) => ({
    activeModule: id,
    request: request ? { module: id, asked: request } : waiting?.module === id ? waiting : undefined,
  }));
  void readWorkOfOthers();
}

export const openSearch = (): void => useWindowState.setState({ searchOpen: true });
export const closeSearch = (): void => useWindowState.setState({ searchOpen: false });

export const openDialog = (dialog: WindowDialog): void => useWindowState.setState({ dialog });
export const closeDialog = (): void => useWindowState.setState({ dialog: undefined });
export const toggleDialog = (dialog: WindowDialog): void =>
  useWindowState.setState(state => ({ dialog: state.dialog === dialog ? undefined : dialog }));

/** The id of the enclosing module. */
export const ModuleContext = createContext<ModuleId | null>(null);

/** Calls `listener` with each request sent to the enclosing module. */
export function useModuleRequest(listener: (request: ModuleRequest) => void): void {
  const module = useContext(ModuleContext);
  const request = useWindowState(state => (state.request?.module === module ? state.request : undefined));
  useEffect(() => {
    if (!request || useWindowState.getState().request !== request) return;
    useWindowState.setState({ request: undefined });
    listener(request.asked);
  });
}
