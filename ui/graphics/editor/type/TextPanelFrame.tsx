import type { ReactNode } from 'react'
import { counted } from '@/common/basics'
import { EmptyState, Icon, PanelHeader } from '@/ui/shell/kit'
import type { TextPanel } from './targets'

interface TextPanelFrameProps {
  title: string
  icon: string
  targets: TextPanel['targets']
  children: ReactNode
}

const severalLabel = (count: number, locked: number) =>
  counted(count, 'Ebene', 'Ebenen') + (locked > 0 ? `, ${locked} gesperrt` : '')

export function TextPanelFrame({ title, icon, targets, children }: TextPanelFrameProps) {
  const { text, lockedCount } = targets
  const [first] = text
  if (!first) return <EmptyState icon={icon} message="Keine Textebene ausgewählt" />
  const isOne = text.length === 1
  return (
    <>
      <PanelHeader
        icon={icon}
        title={isOne ? first.name : 'Mehrere Textebenen'}
        subtitle={isOne ? title : severalLabel(text.length, lockedCount)}
        className="border-line border-b"
        actions={
          isOne &&
          lockedCount > 0 && (
            <span title="Ebene ist gesperrt" role="img" aria-label="Ebene ist gesperrt">
              <Icon name="lock" size={16} className="text-muted" />
            </span>
          )
        }
      />
      <div className="min-h-0 flex-1 overflow-y-auto px-3 pb-4">{children}</div>
    </>
  )
}
