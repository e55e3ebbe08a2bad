import { useState } from 'react'
import { withComma } from '@/common/basics'
import { hasPlace, sharedTime, type TimelineClip } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { Button, ChoiceRow, Modal } from '@/ui/shell/kit'
import { linkableOf, type PickedProperty } from './links'

interface LinkDialogProps {
  own: PickedProperty
  onLink(read: PickedProperty): void
  onClose(): void
}

function longestBeside(clips: readonly TimelineClip[], ownId: string): string {
  const own = clips.find(({ id }) => id === ownId)
  const shared = (clip: TimelineClip) => (own ? sharedTime(clip, own) : 0)
  const others = clips.filter(({ id }) => id !== ownId)
  return others.toSorted((a, b) => shared(b) - shared(a))[0]?.id ?? ownId
}

/** Reaches the properties of every clip, while the inspector shows those of one. */
export function LinkDialog({ own, onLink, onClose }: LinkDialogProps) {
  const { getState } = useEditor()
  const [clips] = useState(() =>
    getState()
      .tracks.flatMap(({ clips }) => clips)
      .filter(hasPlace),
  )
  const [clipId, setClipId] = useState(() => longestBeside(clips, own.clipId))
  const clip = clips.find(({ id }) => id === clipId) as TimelineClip | undefined
  const properties = (clip ? linkableOf(clip) : []).filter(
    ({ value }) => clipId !== own.clipId || value !== own.propName,
  )
  const [chosen, setChosen] = useState(own.propName)
  const propName = (properties.find(({ value }) => value === chosen) ?? properties[0])?.value
  const labelOf = ({ id, title, name, type, start }: TimelineClip) =>
    `${id === own.clipId ? 'Dieser Clip' : title || name || type} (${withComma(start, 1)} s)`
  return (
    <Modal title={`${own.label ?? own.propName} verknüpfen`} icon="link" width={380} onClose={onClose}>
      <div className="flex flex-col gap-3">
        <ChoiceRow
          label="Clip"
          fullWidth
          value={clipId}
          options={clips.map((clip) => ({ value: clip.id, label: labelOf(clip) }))}
          onChange={setClipId}
        />
        <ChoiceRow
          label="Eigenschaft"
          fullWidth
          value={propName ?? ''}
          options={properties}
          onChange={setChosen}
        />
        <div className="flex justify-end gap-2">
          <Button variant="secondary" onClick={onClose}>
            Abbrechen
          </Button>
          <Button disabled={!propName} onClick={() => onLink({ clipId, propName: propName! })}>
            Verknüpfen
          </Button>
        </div>
      </div>
    </Modal>
  )
}
