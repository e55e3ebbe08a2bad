/*
 * Frames a text panel with a heading for the selection, or shows an empty state in place of its
 * children when no text is selected. A single text gives its name as title, several give their
 * number.
 */
import type { ReactNode } from 'react'
import { counted } from '@/common/basics'
import { EmptyState } from '@/ui/shell/kit'
import { LayerFrame } from '../inspector'
import type { TextPanel } from './targets'

interface TextPanelFrameProps {
  title: string
  icon: string
  targets: TextPanel['targets']
  children: ReactNode
}

/**
 * With three texts of which one is locked, the count is followed by ', 1 gesperrt'.
 */
const severalLabel = (count: number, locked: number) =>
  counted(count, 'Ebene', 'Ebenen') + (locked > 0 ? `, ${locked} gesperrt` : '')

export function TextPanelFrame({ title, icon, targets, children }: TextPanelFrameProps) {
  const { text, lockedCount } = targets
  const [first] = text
  if (!first) return <EmptyState icon={icon} message="Keine Textebene ausgewählt" />
  // The frame's lock mark is for a single text; for several, the subtitle counts the locked ones.
  const isOne = text.length === 1
  return (
    <LayerFrame
      icon={icon}
      title={isOne ? first.name : 'Mehrere Textebenen'}
      subtitle={isOne ? title : severalLabel(text.length, lockedCount)}
      isLayerLocked={isOne && lockedCount > 0}
    >
      {children}
    </LayerFrame>
  )
}
