import type { ReactNode } from 'react'
import { DialogFooter, SearchField, type TabEntry, UnderlineTabs } from '@/ui/shell/kit'

interface SidePanelBodyProps {
  tabs?: readonly TabEntry[]
  activeKey?: string
  onChange?: (key: string) => void
  tabsWrap?: boolean
  search?: { value: string; onChange: (text: string) => void; placeholder?: string }
  toolbar?: ReactNode
  footer?: ReactNode
  scroll?: boolean
  body?: 'stack' | 'plain' | 'none'
  bodyClassName?: string
  className?: string
  children?: ReactNode
}

const BODY_CLASS = { stack: 'flex flex-col gap-3 p-3', plain: 'p-3', none: '' }

export const SidePanelBody = ({
  tabs,
  activeKey,
  onChange = () => {},
  tabsWrap = false,
  search,
  toolbar,
  footer,
  scroll = true,
  body = 'stack',
  bodyClassName = '',
  className = '',
  children,
}: SidePanelBodyProps) => (
  <div className={`flex h-full min-h-0 flex-col ${className}`}>
    {tabs && tabs.length > 0 && (
      <UnderlineTabs tabs={tabs} activeKey={activeKey} onChange={onChange} wrap={tabsWrap} />
    )}
    {search && (
      <div className="p-2">
        <SearchField {...search} />
      </div>
    )}
    {toolbar}
    <div
      className={`min-h-0 flex-1 ${scroll ? 'clear-of-runs overflow-y-auto' : 'overflow-hidden'} ${BODY_CLASS[body]} ${bodyClassName}`}
    >
      {children}
    </div>
    {footer && <DialogFooter>{footer}</DialogFooter>}
  </div>
)
