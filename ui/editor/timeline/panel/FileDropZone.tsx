import { type DragEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { consume, Icon, listen } from '@/ui/shell/kit'
import { carriesFiles } from '../drops/carries'
import { draggedMedium } from '../drops/draggedMedium'
import { dropFiles } from '../drops/fileDrop'
import { type Stage, useStage } from '../stage'

/** Remembers which medium is dragged, so that the lanes can show what it would do there. */
function useDraggedMedium(stage: Stage) {
  useEffect(() => {
    const start = ({ dataTransfer }: globalThis.DragEvent) => {
      stage.draggedMedium = (dataTransfer && draggedMedium(stage.editor.getState(), dataTransfer)) || null
    }
    const end = () => {
      stage.draggedMedium = null
      stage.dragView.set((view) => ({ ...view, landing: null, tooltip: null }))
    }
    return listen(window, { dragstart: start, dragend: end })
  }, [stage])
}

/** Takes files of the desktop anywhere on the panel. */
export function FileDropZone({ children }: { children: ReactNode }) {
  const stage = useStage()
  useDraggedMedium(stage)
  const [over, setOver] = useState(false)
  const entered = useRef(0)
  const count = (change: number) => {
    entered.current = Math.max(0, entered.current + change)
    setOver(entered.current > 0)
  }
  const onlyFiles = (handle: (event: DragEvent) => void) => (event: DragEvent) => {
    if (stage.secondary || !carriesFiles(event.dataTransfer)) return
    consume(event)
    handle(event)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the media panel imports files by keys
    <div
      className="relative flex min-h-0 flex-1 flex-col"
      onDragEnter={onlyFiles(() => count(1))}
      onDragLeave={onlyFiles(() => count(-1))}
      onDragOver={onlyFiles((event) => {
        event.dataTransfer.dropEffect = 'copy'
      })}
      onDrop={onlyFiles((event) => {
        count(-entered.current)
        const files = [...event.dataTransfer.files]
        if (files.length) void dropFiles(stage, files)
      })}
    >
      {children}
      {over && (
        <div className="pointer-events-none absolute inset-2 z-50 flex items-center justify-center gap-3 rounded-xl border-2 border-dashed border-accent bg-surface/85 text-[14px]">
          <Icon name="upload" size={24} className="text-accent" />
          Dateien ablegen, um sie an die Timeline anzuhängen
        </div>
      )}
    </div>
  )
}
