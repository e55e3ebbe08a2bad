/*
 * Holds the frames of two docks. The media dock takes its width as a starting size and may grow or
 * shrink within LEFT_WIDTH, while the side dock keeps exactly the width it is given, sets tabs
 * above its content and publishes that width to the whole page as a CSS variable.
 */
import { type ReactNode, useLayoutEffect } from 'react'
import { PanelHeader, type TabEntry, UnderlineTabs } from '@/ui/shell/kit'
import { LEFT_WIDTH } from '../layout/frameSizes'

export const MediaDock = ({ width, children }: { width: number; children: ReactNode }) => (
  <section
    aria-label="Medien"
    style={{ flex: `1 1 ${width}px`, minWidth: LEFT_WIDTH.min, maxWidth: LEFT_WIDTH.max }}
    className="flex min-h-0 flex-col overflow-hidden bg-surface-1"
  >
    <div className="min-h-0 flex-1 overflow-hidden">{children}</div>
  </section>
)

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
    // Done in a layout effect, so the variable is up to date before the browser paints the panel
    // at its new width.
    const { style } = document.documentElement
    style.setProperty('--side-panel', `${width}px`)
    return () => void style.removeProperty('--side-panel')
  }, [width])
  // An active tab that is missing from the list cannot be marked there, so the title is shown as a
  // header instead.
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
