import { useRef } from 'react'
import { ResizeHandle } from '@/ui/editor/kit'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { Icon, SmallIconButton } from '@/ui/shell/kit'
import { TimelinePanel } from './panel/TimelinePanel'

const LEAST_HEIGHT = 90
/** Ruler, headers and two tracks: below that nothing could be dropped. */
export const LEAST_TIMELINE = 200

/** Another composition above the open one; its clips are dragged down. */
export function SourceView({ compositionId }: { compositionId: string }) {
  const dispatch = useDispatch()
  const view = useRef<HTMLElement>(null)
  const ratio = useEditorSelector((state) => state.pancakeTimeline.splitRatio)
  const name = useEditorSelector(
    (state) => state.compositions.find(({ id }) => id === compositionId)?.name ?? '',
  )
  const close = () => dispatch({ type: 'TOGGLE_PANCAKE_TIMELINE' })
  const areaHeight = () => view.current?.parentElement?.clientHeight ?? 0
  return (
    <>
      <section
        ref={view}
        aria-label={`Quelle: ${name}`}
        style={{ flex: `${ratio} 1 0` }}
        className="flex min-h-0 flex-col"
      >
        <header className="flex h-7 shrink-0 items-center gap-1.5 border-line border-b px-3 text-xs">
          <Icon name="layers" size={14} className="text-muted" />
          <span className="min-w-0 truncate font-medium">{name}</span>
          <span className="flex-1 truncate text-muted">
            Clips lassen sich in die Timeline darunter ziehen
          </span>
          <SmallIconButton icon="close" title="Quelle schließen" onClick={close} />
        </header>
        <div className="min-h-0 flex-1">
          <TimelinePanel compositionId={compositionId} isPancakeSecondary />
        </div>
      </section>
      <ResizeHandle
        axis="y"
        label="Höhe der Quelle"
        target={() => view.current}
        min={LEAST_HEIGHT}
        max={() => Math.max(LEAST_HEIGHT, areaHeight() - LEAST_TIMELINE)}
        onResize={(height) => dispatch({ type: 'SET_PANCAKE_SPLIT', payload: height / (areaHeight() || 1) })}
      />
    </>
  )
}
