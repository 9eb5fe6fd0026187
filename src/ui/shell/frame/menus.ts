import { api } from '../../api.ts';
import { toast } from '../../kit/dialogs/toast.tsx';
import { backUp, exportBackup, newProject, printView, savePdf } from '../navigation/commands.ts';
import { openDialog, openSearch } from '../navigation/state.ts';
import { reloadApp } from '../system/reload.ts';
import type { MenuCommand, MenuCommands } from './command-menu.tsx';

export interface Menu {
  label: string;
  items: MenuCommands;
}

const print: MenuCommand = { label: 'Print Current Page', hint: 'Ctrl+P', run: printView };
const hintItem = (label: string, text: string): MenuCommand => ({ label, run: () => toast(text) });

export const appMenus: Menu[] = [
  {
    label: 'File',
    items: [
      newProject,
      { label: 'Open Projects', module: 'project-setup' },
      null,
      print,
      { label: 'Export to PDF', run: () => savePdf('Exported to PDF', 'PDF export failed') },
      null,
      { label: 'Backup Now', run: () => backUp() },
      { label: 'Export Backup ZIP', run: exportBackup },
      null,
      { label: 'Exit', run: () => api.closeWindow() },
    ],
  },
  {
    label: 'Edit',
    items: [{ label: 'Search (Ctrl+K)', hint: 'Ctrl+K', run: openSearch }, null, { label: 'Refresh App', hint: 'F5', run: reloadApp }],
  },
  {
    label: 'View',
    items: [
      { label: 'Home', module: 'landing' },
      { label: 'Analytics', module: 'analytics' },
      null,
      { label: 'Full Screen', run: () => api.maximizeWindow() },
      hintItem('Zoom In', 'Use Ctrl+= to zoom in'),
      hintItem('Zoom Out', 'Use Ctrl+- to zoom out'),
      hintItem('Reset Zoom', 'Use Ctrl+0 to reset zoom'),
    ],
  },
  {
    label: 'Window',
    items: [
      { label: 'Minimize', hint: 'Win+↓', run: () => api.minimizeWindow() },
      { label: 'Maximize / Restore', run: () => api.maximizeWindow() },
      null,
      { label: 'Close', hint: 'Alt+F4', run: () => api.closeWindow() },
    ],
  },
  {
    label: 'Help',
    items: [
      { label: 'System Diagnostics', run: () => openDialog('diagnostics') },
      null,
      { label: 'EULA', run: () => openDialog('EULA') },
      { label: 'Terms of Service', run: () => openDialog('TERMS_OF_SERVICE') },
      { label: 'Privacy Policy', run: () => openDialog('PRIVACY_POLICY') },
    ],
  },
  {
    label: 'Print',
    items: [
      print,
      { label: 'Save as PDF', run: () => savePdf('Saved as PDF', 'PDF failed') },
      null,
      { label: 'Print Cost Report', module: 'cost-control' },
      { label: 'Print Bid Document', module: 'bid-management' },
      { label: 'Print Safety Report', module: 'safety' },
    ],
  },
];
