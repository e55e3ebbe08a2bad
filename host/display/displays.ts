import type { ShellWindow } from '@/platform/shell'

interface DisplayRecord {
  id: number
  /** Its size, and whether it is the primary one. */
  label: string
  width: number
  height: number
  /** The corner in the coordinates that all displays share. */
  x: number
  y: number
  isPrimary: boolean
  /** The main window lies on it. */
  isOwn: boolean
}

const ASK = `getScreenDetails().then(({ screens, currentScreen }) =>
  screens.map((screen) => ({
    width: screen.width, height: screen.height, x: screen.left, y: screen.top, isPrimary: screen.isPrimary,
    isOwn: screen.left === currentScreen.left && screen.top === currentScreen.top,
  })))`

/** The system's displays, in its own order. */
export async function listDisplays(window: Pick<ShellWindow, 'evaluate'>): Promise<DisplayRecord[]> {
  const screens = await window.evaluate<Omit<DisplayRecord, 'id' | 'label'>[]>(ASK)
  return screens.map((screen, index) => ({
    id: index + 1,
    label: `${screen.width}x${screen.height}${screen.isPrimary ? ' (Primary)' : ''}`,
    ...screen,
  }))
}
