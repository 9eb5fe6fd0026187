import {
  ArrowLeftRight,
  BadgeCheck,
  Biohazard,
  BookText,
  Boxes,
  Building2,
  Calculator,
  CalendarClock,
  CalendarRange,
  Camera,
  ChartNoAxesCombined,
  CircleCheckBig,
  CircleDollarSign,
  ClipboardList,
  Clock,
  Contact,
  CreditCard,
  DoorOpen,
  DraftingCompass,
  FileInput,
  FileSignature,
  FileStack,
  FileText,
  FolderKanban,
  Gauge,
  Gavel,
  GitPullRequestArrow,
  HandCoins,
  HardHat,
  House,
  Landmark,
  LibraryBig,
  Lightbulb,
  type LucideIcon,
  Mail,
  MessageCircleQuestionMark,
  MessageSquareHeart,
  MessageSquareText,
  NotebookPen,
  PackageCheck,
  Percent,
  PiggyBank,
  Plug,
  Receipt,
  Route,
  Scale,
  ScrollText,
  Settings,
  ShieldAlert,
  ShieldCheck,
  ShoppingCart,
  Split,
  Stamp,
  Store,
  TriangleAlert,
  Truck,
  Umbrella,
  UserCog,
  UserPlus,
  Users,
  Wallet,
  Wrench,
} from 'lucide-react';
import { idInWords } from '../../../rules/values/text.ts';

interface Module {
  title: string;
  /** On the ribbon, when it differs from the title; at most two rows. */
  short?: string;
  icon: LucideIcon;
  colour: string;
  /** Another module's folder holds the screen and exports it under this name. */
  entry?: [folder: string, name: string];
}

const GRAY = '#64748b';

const modules = {
  landing: { title: 'Home', icon: House, colour: '#3b82f6' },
  analytics: { title: 'Analytics', short: 'Portfolio\nAnalytics', icon: ChartNoAxesCombined, colour: '#6366f1' },
  reports: { title: 'Reports (Job Cost / WIP / Cash Flow)', short: 'Job Cost\n& WIP', icon: ClipboardList, colour: '#0ea5e9' },
  'project-setup': { title: 'Project Setup', short: 'Projects', icon: FolderKanban, colour: '#2563eb' },
  settings: { title: 'Settings', icon: Settings, colour: GRAY },

  leads: { title: 'Lead Pipeline / CRM', short: 'Lead\nPipeline', icon: UserPlus, colour: '#f59e0b' },
  'bid-management': { title: 'Bid Management', short: 'Bid\nManagement', icon: Gavel, colour: '#f97316' },
  estimating: { title: 'Estimating', icon: Calculator, colour: '#d97706' },
  proposals: { title: 'Proposals', icon: FileText, colour: '#fb923c' },
  'price-library': { title: 'Rate Library', short: 'Rate\nLibrary', icon: LibraryBig, colour: '#eab308' },
  'contract-templates': { title: 'Contract Templates', short: 'Contract\nTemplates', icon: FileSignature, colour: '#8b5cf6' },
  'ccdc-contracts': { title: 'CCDC Contracts', short: 'CCDC\nContracts', icon: Stamp, colour: '#8b5cf6' },
  schedule: { title: 'Schedule / Gantt', short: 'Schedule\n/ Gantt', icon: CalendarRange, colour: '#3b82f6' },
  drawings: { title: 'Drawings', icon: DraftingCompass, colour: '#14b8a6' },

  procurement: { title: 'Procurement', short: 'POs &\nMaterials', icon: ShoppingCart, colour: '#ea580c' },
  'purchase-orders': { title: 'Purchase Orders', icon: ShoppingCart, colour: GRAY, entry: ['procurement', 'default'] },
  'material-requisitions': { title: 'Material Requisitions', icon: FileInput, colour: GRAY, entry: ['procurement', 'RequisitionsEntry'] },
  subcontractors: { title: 'Subcontractors', short: 'Sub-\ncontractors', icon: HardHat, colour: '#eab308' },
  vendors: { title: 'Vendor List', short: 'Vendor\nList', icon: Store, colour: '#a855f7' },
  directory: { title: 'Directory', icon: Contact, colour: '#6366f1' },

  'cost-control': { title: 'Cost Control', short: 'Cost\nControl', icon: CircleDollarSign, colour: '#10b981' },
  performance: { title: 'Performance EVM', short: 'Performance\nEVM', icon: Gauge, colour: '#16a34a' },
  changes: { title: 'Scope Changes', short: 'Change\nManager', icon: GitPullRequestArrow, colour: '#f59e0b' },
  'receivable-payable': { title: 'Receivable & Payable', short: 'Receivable\n& Payable', icon: ArrowLeftRight, colour: '#10b981' },
  ar: { title: 'Accounts Receivable', icon: Wallet, colour: GRAY, entry: ['receivable-payable', 'ReceivableEntry'] },
  ap: { title: 'Accounts Payable', icon: CreditCard, colour: GRAY, entry: ['receivable-payable', 'PayableEntry'] },
  billing: { title: 'Billing & Invoice', short: 'Billing &\nInvoice', icon: Receipt, colour: '#16a34a' },
  holdback: { title: 'Holdback', icon: PiggyBank, colour: '#14b8a6' },
  financing: { title: 'Finance & Accounting', short: 'Financing', icon: Landmark, colour: '#059669' },
  accounting: { title: 'Accounting', icon: BookText, colour: '#16a34a' },
  'construction-draws': { title: 'Construction Draws', short: 'Construction\nDraws', icon: HandCoins, colour: '#10b981' },
  overhead: { title: 'Overhead Allocation', short: 'Overhead\nAlloc', icon: Split, colour: '#0d9488' },
  tax: { title: 'Tax & HST', short: 'Tax &\nHST', icon: Percent, colour: '#e11d48' },
  'lien-management': { title: 'Lien Management', short: 'Lien\nMgmt', icon: Scale, colour: '#b45309' },

  'daily-reports': { title: 'Daily Reports', short: 'Daily\nReports', icon: NotebookPen, colour: '#f59e0b' },
  fieldlog: { title: 'Field Log (in Daily Reports)', icon: NotebookPen, colour: GRAY, entry: ['daily-reports', 'FieldLogEntry'] },
  'site-photos': { title: 'Site Photos', short: 'Site\nPhotos', icon: Camera, colour: '#06b6d4' },
  'specialty-logs': { title: 'Specialty Logs', short: 'Specialty\nLogs', icon: Wrench, colour: '#a855f7' },
  equipment: { title: 'Equipment Register', short: 'Equipment\nRegister', icon: Truck, colour: '#ea580c' },
  'equipment-allocation': { title: 'Equipment Cost Allocation', short: 'Equip.\nAlloc', icon: Route, colour: '#f59e0b' },
  inventory: { title: 'Inventory / Stock', short: 'Inventory\nStock', icon: Boxes, colour: '#d97706' },
  workforce: { title: 'Workforce Scheduling', short: 'Workforce\nSched', icon: CalendarClock, colour: '#3b82f6' },
  'time-clock': { title: 'Time Clock (GPS)', short: 'Time\nClock', icon: Clock, colour: '#0ea5e9' },
  visitors: { title: 'Site Visitor Log', short: 'Visitor\nLog', icon: DoorOpen, colour: '#0891b2' },

  safety: { title: 'Safety', icon: ShieldCheck, colour: '#ef4444' },
  whmis: { title: 'WHMIS & Hazmat', short: 'WHMIS\n& Hazmat', icon: Biohazard, colour: '#f97316' },
  quality: { title: 'Quality', icon: BadgeCheck, colour: '#16a34a' },
  deficiency: { title: 'Deficiency', icon: TriangleAlert, colour: '#f43f5e' },
  risk: { title: 'Risk Register', short: 'Risk\nRegister', icon: ShieldAlert, colour: '#f59e0b' },

  inbox: { title: 'Mail Inbox', short: 'Mail\nInbox', icon: Mail, colour: '#3b82f6' },
  correspondence: { title: 'Correspondence', short: 'Corre-\nspondence', icon: MessageSquareText, colour: '#6366f1' },
  meetings: { title: 'Meetings', icon: Users, colour: '#8b5cf6' },
  documents: { title: 'Document Hub', short: 'Document\nHub', icon: FileStack, colour: '#d97706' },
  submissions: { title: 'RFIs & Submittals', short: 'RFIs &\nSubmittals', icon: MessageCircleQuestionMark, colour: '#06b6d4' },
  'owner-portal': { title: 'Client / Owner Portal', short: 'Owner\nPortal', icon: Building2, colour: '#0ea5e9' },
  'client-decisions': { title: 'Client Decisions', short: 'Client\nDecisions', icon: CircleCheckBig, colour: '#14b8a6' },

  regulatory: { title: 'Regulatory', icon: Stamp, colour: GRAY },
  insurance: { title: 'Insurance & Bonds', short: 'Insurance\n& Bonds', icon: Umbrella, colour: '#14b8a6' },
  closeout: { title: 'Closeout', short: 'Closeout &\nWarranty', icon: PackageCheck, colour: '#16a34a' },
  warranty: { title: 'Warranty', icon: PackageCheck, colour: GRAY, entry: ['closeout', 'WarrantyEntry'] },
  handover: { title: 'Handover Package', icon: PackageCheck, colour: GRAY, entry: ['closeout', 'HandoverEntry'] },
  'lessons-learned': { title: 'Lessons Learned', short: 'Lessons\nLearned', icon: Lightbulb, colour: '#8b5cf6' },

  'user-management': { title: 'Users & Team', short: 'Users &\nTeam', icon: UserCog, colour: '#0ea5e9' },
  team: { title: 'Team', icon: Users, colour: GRAY, entry: ['user-management', 'TeamEntry'] },
  feedback: { title: 'Team Feedback', short: 'Team\nFeedback', icon: MessageSquareHeart, colour: '#8b5cf6' },
  integrations: { title: 'Integrations', short: 'Inte-\ngrations', icon: Plug, colour: '#06b6d4' },
  'audit-trail': { title: 'Audit Trail', short: 'Audit\nTrail', icon: ScrollText, colour: GRAY },
} satisfies Record<string, Module>;

export type ModuleId = keyof typeof modules;

/** Every module by its id. */
export const moduleRegistry: Record<ModuleId, Module> = modules;
export const moduleIds = Object.keys(modules) as ModuleId[];
/** What the shell calls a module in passing: its id in words, unless the id is an abbreviation. */
export const moduleName = (id: ModuleId): string => (id.length > 2 ? idInWords(id) : modules[id].title);
export const isModuleId = (id: unknown): id is ModuleId => typeof id === 'string' && Object.hasOwn(modules, id);

/** These work without an active project. */
export const projectFreeModules: ReadonlySet<ModuleId> = new Set<ModuleId>([
  'landing',
  'project-setup',
  'settings',
  'bid-management',
  'analytics',
  'vendors',
  'price-library',
  'proposals',
  'team',
  'user-management',
  'feedback',
  'integrations',
]);

/** Fetched at idle moments, in this order. */
export const prefetchModules: ModuleId[] = [
  'landing',
  'cost-control',
  'performance',
  'estimating',
  'ar',
  'changes',
  'financing',
  'drawings',
  'documents',
  'schedule',
];
