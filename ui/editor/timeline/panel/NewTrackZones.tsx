import { type DragEvent, useState } from 'react'
import type { TrackType } from '@/common/project'
import { cx, onceLeft, PlainButton, useOneStop, whileHeld } from '@/ui/shell/kit'

const ZONES: { type: TrackType; label: string }[] = [
  { type: 'video', label: '+Video' },
  { type: 'audio', label: '+Audio' },
  { type: 'text', label: '+Text' },
  { type: 'sticker', label: '+Sticker' },
]

type CreateTrack = (type: TrackType, dropped?: DataTransfer) => void

type ZoneProps = (typeof ZONES)[number] & { onCreateTrack: CreateTrack }

function NewTrackDropZone({ type, label, onCreateTrack }: ZoneProps) {
  const [over, setOver] = useState(false)
  const hold = (event: DragEvent) => {
    event.preventDefault()
    event.dataTransfer.dropEffect = 'copy'
    setOver(true)
  }
  return (
    <PlainButton
      onClick={() => onCreateTrack(type)}
      {...whileHeld(hold)}
      {...onceLeft(() => setOver(false))}
      onDrop={(event) => {
        event.preventDefault()
        setOver(false)
        if (!event.dataTransfer.getData('mediaId')) return
        event.stopPropagation()
        onCreateTrack(type, event.dataTransfer)
      }}
      className={cx(
        'h-full flex-1 rounded text-[11px] text-muted hover:bg-text/5 hover:text-text',
        over && 'bg-accent/10 text-accent',
      )}
    >
      {label}
    </PlainButton>
  )
}

export function NewTrackZones({ onCreateTrack }: { onCreateTrack: CreateTrack }) {
  const bar = useOneStop()
  return (
    <div ref={bar} className="flex h-7 shrink-0 gap-1 border-t border-line bg-surface-1 px-2 py-0.5">
      {ZONES.map((zone) => (
        <NewTrackDropZone key={zone.type} {...zone} onCreateTrack={onCreateTrack} />
      ))}
    </div>
  )
}
