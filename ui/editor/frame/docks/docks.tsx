import { type ReactNode, useLayoutEffect } from 'react'
import { PanelHeader, type TabEntry, UnderlineTabs } from '@/ui/shell/kit'

interface MediaDockProps {
  title?: string
  icon?: string
  width?: number
  minWidth?: number
  maxWidth?: number
  grow?: boolean
  header?: boolean
  children: ReactNode
}

export function MediaDock({
  title = 'MEDIA',
  icon = 'folder_open',
  width = 260,
  minWidth = 360,
  maxWidth,
  grow = true,
  header = true,
  children,
}: MediaDockProps) {
  return (
    <section
      aria-label="Medien"
      style={grow ? { flex: `1 1 ${width}px`, minWidth, maxWidth } : { flex: `0 0 ${width}px` }}
      className="flex min-h-0 flex-col overflow-hidden bg-surface-1"
    >
      {header && <PanelHeader title={title} icon={icon} />}
      <div className="min-h-0 flex-1 overflow-hidden">{children}</div>
    </section>
  )
}

interface SideDockProps {
  tabs: readonly TabEntry[]
  activeTab: string
  onChangeTab: (key: string) => void
  title?: string
  width?: number
  children: ReactNode
}

export function SideDock({ tabs, activeTab, onChangeTab, title, width = 280, children }: SideDockProps) {
  // Messages leave the panel's fields free.
  useLayoutEffect(() => {
    const { style } = document.documentElement
    style.setProperty('--side-panel', `${width}px`)
    return () => void style.removeProperty('--side-panel')
  }, [width])
  const isListed = tabs.some(({ key }) => key === activeTab)
  return (
    <aside
      aria-label={title}
      style={{ flex: `0 0 ${width}px`, width }}
      className="flex min-h-0 flex-col overflow-hidden bg-surface-1"
    >
      {title && !isListed && <PanelHeader title={title} />}
      <UnderlineTabs tabs={tabs} activeKey={activeTab} onChange={onChangeTab} shrink />
      <div className="min-h-0 flex-1 overflow-hidden">{children}</div>
    </aside>
  )
}
