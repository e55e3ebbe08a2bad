import { createPortal } from 'react-dom'
import { formatTimecode } from '@/common/time'
import { useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { useStage } from '../stage'

export function HoverCard() {
  const hover = useStoreSelector(useStage().hover)
  const fps = useEditorSelector((state) => state.fps)
  if (!hover) return null
  return createPortal(
    <div
      style={{ left: hover.x + 12, top: hover.y - 60 }}
      className="pointer-events-none fixed z-50 rounded bg-surface-3 px-2 py-1 font-mono text-[11px] shadow-lg"
    >
      {formatTimecode(hover.time, fps)}
    </div>,
    document.body,
  )
}
