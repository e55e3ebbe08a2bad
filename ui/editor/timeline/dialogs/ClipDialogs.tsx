/*
 * Shows the dialogs for stretching a clip in time, writing its notes, replacing its source and
 * taking over the format of a first clip. They keep what is typed in local state and change the
 * project just when confirmed, or, for a new source, when a medium is clicked. Stretching and
 * replacing may reach further than the given clip: stretchedWith and replacedWith tell which clips
 * are meant, and the dialog says how many when there are several. Closing without confirming
 * leaves the project as it is.
 */
import { useState } from 'react'
import { hundredths, searchable, withComma } from '@/common/basics'
import { listedMedia, type MediaItem, type TimelineClip } from '@/common/project'
import { textWithBoth } from '@/common/text'
import { stretchOfMedium } from '@/common/timeline'
import { MediumPicture, takeFormat } from '@/ui/editor/kit'
import type { ProjectFormat } from '@/ui/editor/media'
import { useEditorSelector } from '@/ui/editor/state'
import { cx, EmptyState, inputClass, Modal, PlainButton, SearchField } from '@/ui/shell/kit'
import { sourceStretch } from '../gestures/source'
import { useStage } from '../stage'
import { NumberText } from './NumberText'
import { replacedWith, replaceSource } from './replaceSource'
import { stretchActions, stretchedWith } from './timeStretch'

interface Props {
  clip: TimelineClip
  onClose(): void
}

const seconds = (value: number) => `${withComma(value, 2)} s`

/**
 * The factor is a percentage of duration, so it runs against the speed: a rate of 2 shows as 50, a
 * rate of 0.5 as 200.
 */
export function TimeStretchDialog({ clip, onClose }: Props) {
  const { apply, getState } = useStage().editor
  const source = sourceStretch(clip)
  // The length of the used stretch of source in seconds, from which the new duration is reckoned:
  // 4 s at 200 % become 8 s. A length of 0 counts as 1.
  const base = source.out - source.in || 1
  // Worked out once at opening, so later changes to the clip don't overwrite what is being typed.
  const [factor, setFactor] = useState(() => hundredths(100 / source.rate))
  // The same list serves the count shown below and the edit, so the edit reaches the clips that
  // were announced.
  const meant = stretchedWith(getState(), clip)
  return (
    <Modal
      variant="plain"
      title="Zeitdehnung"
      width={320}
      onClose={onClose}
      bodyClassName="my-4 flex flex-col gap-3"
      confirmLabel="Anwenden"
      onConfirm={() => {
        apply(stretchActions(meant, factor, getState().fps))
        onClose()
      }}
    >
      <NumberText
        label="Dehnungsfaktor (%)"
        autoFocus
        min={1}
        max={10000}
        value={factor}
        fallback={100}
        onChange={setFactor}
      />
      <p className="text-[13px] text-muted">
        Neue Dauer <span className="text-text">{seconds((base * factor) / 100)}</span> (Original:{' '}
        {seconds(base)})
      </p>
      {meant.length > 1 && (
        <p className="text-[13px] text-muted">Gilt für alle {meant.length} ausgewählten Clips.</p>
      )}
    </Modal>
  )
}

export function NotesDialog({ clip, onClose }: Props) {
  const { dispatch } = useStage().editor
  // Keeps the id and the notes as they were at opening. The clip prop can change while the dialog
  // is open, and the old text is needed as the common ground for joining both versions.
  const [{ id: clipId, notes: before = '' }] = useState(clip)
  const [notes, setNotes] = useState(before)
  return (
    <Modal
      variant="plain"
      title="Notizen"
      subtitle={clip.title}
      width={380}
      onClose={onClose}
      bodyClassName="my-4"
      confirmLabel="Speichern"
      onConfirm={() => {
        // Somebody else may have written there, too.
        const both = textWithBoth(before, notes, clip.notes ?? '')
        // Compared with the notes of now, not with those at opening: if nothing new comes of it,
        // nothing is dispatched. Missing notes count as empty text.
        if (both !== (clip.notes ?? ''))
          dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId, props: { notes: both } } })
        onClose()
      }}
    >
      <textarea
        autoFocus
        rows={6}
        value={notes}
        aria-label="Notizen"
        onChange={(event) => setNotes(event.target.value)}
        className={cx(inputClass(), 'h-auto! resize-y py-2')}
      />
    </Modal>
  )
}

/** The clip keeps its place and look and shows another medium. */
export function ReplaceSourceDialog({ clip, onClose }: Props) {
  const { editor } = useStage()
  const media = useEditorSelector((state) => listedMedia(state.media))
  const [search, setSearch] = useState('')
  const isSound = clip.type === 'audio'
  // Sound is replaced by sound alone; a clip of any other type is offered all media that aren't
  // sound. The medium it already shows is left out.
  const fitting = media.filter(
    (item) =>
      item.id !== clip.mediaId &&
      (item.type === 'audio') === isSound &&
      searchable(item.name).includes(searchable(search.trim())),
  )
  // Found at each drawing, so that the number in the text and the clips handed to replaceSource
  // agree.
  const meant = replacedWith(editor.getState(), clip)
  const replace = (item: MediaItem) => {
    // Not waited for: the dialog closes at once while the replacing goes on.
    void replaceSource(editor, meant, item)
    onClose()
  }
  return (
    <Modal title="Quelle ersetzen" subtitle={clip.title} icon="swap_horiz" width={420} onClose={onClose}>
      {meant.length > 1 && (
        <p className="text-[13px] text-muted">
          Gilt für die {meant.length} ausgewählten Clips dieser Aufnahme.
        </p>
      )}
      <SearchField value={search} onChange={setSearch} placeholder="Medien suchen…" />
      {fitting.length === 0 ? (
        <EmptyState icon="media" message="Keine passenden Medien im Projekt." />
      ) : (
        <div className="flex max-h-[50vh] flex-col overflow-y-auto">
          {fitting.map((item) => (
            <PlainButton
              key={item.id}
              onClick={() => replace(item)}
              className="flex h-11 shrink-0 items-center gap-3 rounded-lg px-2 text-left text-[13px] hover:bg-text/8"
            >
              <span className="flex h-8 w-14 shrink-0 items-center justify-center overflow-hidden rounded bg-surface-3">
                <MediumPicture item={item} />
              </span>
              <span className="min-w-0 flex-1 truncate">{item.name}</span>
              {item.duration ? (
                <span className="text-[11px] text-muted tabular-nums">
                  {withComma(stretchOfMedium(item).length!, 1)} s
                </span>
              ) : null}
            </PlainButton>
          ))}
        </div>
      )}
    </Modal>
  )
}

/**
 * The sizes are in pixels. Keeping the project just closes the dialog, without touching any
 * setting.
 */
export function ProjectFormatDialog({ format, onClose }: { format: ProjectFormat; onClose(): void }) {
  const { editor } = useStage()
  const { width, height, frameRate } = format
  // Rounded for reading only: 30000/1001 shows as 29,97.
  const rate = frameRate.toLocaleString('de-DE', { maximumFractionDigits: 3 })
  return (
    <Modal
      variant="plain"
      title="Projektformat anpassen?"
      width={380}
      onClose={onClose}
      bodyClassName="my-4 text-[13px] text-muted"
      cancelLabel="Projekt beibehalten"
      confirmLabel="Anpassen"
      onConfirm={() => {
        // Takes the frame rate as it came, not the rounded one in the text, or a long film would
        // drift from its source.
        takeFormat(editor, { width, height, fps: frameRate })
        onClose()
      }}
    >
      Der erste Clip hat {width} × {height} Pixel bei {rate} Bildern pro Sekunde. Soll das Projekt dieses
      Format übernehmen?
    </Modal>
  )
}
