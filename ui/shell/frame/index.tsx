import type { ReactNode } from 'react'
import { Icon } from '@/ui/shell/kit'

/** The window with its title bar, around everything before the application itself. */
export const AppFrame = ({ right, children }: { right?: ReactNode; children?: ReactNode }) => (
  <div className="flex h-full flex-col bg-surface">
    <header className="flex h-16 shrink-0 items-center justify-between px-6">
      <span className="text-[20px] font-black tracking-tighter text-accent italic">Z&amp;Q</span>
      {right}
    </header>
    <div className="flex min-h-0 flex-1 flex-col">{children}</div>
  </div>
)

export const LoadingScreen = () => (
  <AppFrame>
    <div
      role="status"
      className="flex flex-1 items-center justify-center gap-2 text-xs text-muted animate-[fade-in_220ms_ease-out]"
    >
      <Icon name="progress_activity" size={16} className="animate-spin text-accent" />
      Loading…
    </div>
  </AppFrame>
)
