// The runtime runs these in a document of its own, which gets their source: each must stand alone.

type Shown = Map<number, { note: Notification; end: Promise<'click' | 'close'> }>;

export const canNotify = (): boolean =>
  'Notification' in globalThis && Notification.permission === 'granted';

/** Resolves once the system has taken it. `id` is the host's. */
export function showNotification(
  id: number,
  title: string,
  options: NotificationOptions,
): Promise<void> {
  const page = globalThis as unknown as { shownNotifications?: Shown };
  const note = new Notification(title, options);
  const end = new Promise<'click' | 'close'>((resolve) => {
    note.addEventListener('close', () => resolve('close'));
    note.addEventListener('click', () => {
      resolve('click');
      note.close();
    });
  });
  page.shownNotifications ??= new Map();
  page.shownNotifications.set(id, { note, end });
  return new Promise((resolve, reject) => {
    note.addEventListener('show', () => resolve());
    note.addEventListener('error', () => reject(new Error('The system refuses notifications.')));
  });
}

/** Resolves with what the user does about it. */
export async function notificationEnd(id: number): Promise<'click' | 'close'> {
  const { shownNotifications } = globalThis as unknown as { shownNotifications?: Shown };
  const end = await shownNotifications?.get(id)?.end;
  shownNotifications?.delete(id);
  return end ?? 'close';
}

export function closeNotification(id: number): void {
  const { shownNotifications } = globalThis as unknown as { shownNotifications?: Shown };
  shownNotifications?.get(id)?.note.close();
}
