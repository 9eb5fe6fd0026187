import { createContext, type ReactNode, useContext, useMemo } from 'react';
import type { Row } from '../../../schema/tables.ts';
import { api } from '../../api.ts';
import { useRead } from '../../kit/data/read.ts';
import { useProjects } from '../session/projects.tsx';

interface Notifications {
  /** Of the active project and of the company, newest first. */
  notifications: Row<'notifications'>[];
  unreadCount: number;
  markRead(id: number): void;
  dismiss(id: number): void;
}

const NotificationsContext = createContext<Notifications | null>(null);

/** No screen reads these. */
export function useNotifications(): Notifications {
  const notifications = useContext(NotificationsContext);
  if (!notifications) throw new Error('useNotifications must be used within NotificationsProvider');
  return notifications;
}

const quietly = (call: Promise<unknown>) => void call.catch(error => console.error('[notifications]', error));

export function NotificationsProvider({ children }: { children: ReactNode }) {
  const { activeProject } = useProjects();
  const { data } = useRead(api.getNotifications, activeProject?.id);
  const value = useMemo<Notifications>(() => {
    const notifications = data ?? [];
    return {
      notifications,
      unreadCount: notifications.filter(({ read }) => !read).length,
      markRead: id => quietly(api.markNotificationRead(id)),
      dismiss: id => quietly(api.dismissNotification(id)),
    };
  }, [data]);
  return <NotificationsContext value={value}>{children}</NotificationsContext>;
}
