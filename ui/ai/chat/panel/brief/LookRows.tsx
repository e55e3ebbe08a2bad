/*
 * Chooses the kind of video and where its look comes from: a style template or a reference, which
 * is an uploaded file or a saved analysis. The finished reference lives in the brief; local state
 * holds just the upload in progress, its error and the wish to see the reference side while there
 * is none yet. Describing a file takes time, so each attempt draws a number from a shared counter,
 * and an answer whose number is outdated is dropped. Choosing a template or a reference also sets
 * the engine back to automatic.
 */
import { useRef, useState } from 'react'
import { pick } from '@/common/basics'
import { VIDEO_TYPES, videoTypeById } from '@/common/generation'
import { inWords } from '@/common/reasons'
import { savedReferenceFor } from '@/making/chat/saved'
import { describeReferenceFile } from '@/making/generation'
import { StylePicker } from '@/ui/ai/styles'
import { ChoiceRow, LabeledRow, SegmentedControl } from '@/ui/shell/kit'
import { SavedItemPicker } from '../../saved'
import { AttachmentSlot, type AttachmentSlotItem } from '../slots'
import { CHOICE_CLASS, type RowProps } from './rows'

const TYPES = VIDEO_TYPES.map(({ id, label, hint }) => ({ value: id, label, title: hint }))

/**
 * Choosing a series switches the film look on as well; changing to another type leaves it as it
 * is.
 */
export function TypeRow({ brief, onChange, disabled }: RowProps) {
  const type = videoTypeById(brief.videoTypeId)
  return (
    <ChoiceRow
      label="Art"
      title={`Was für ein Video das ist — bestimmt, wie erzählt wird. ${type.hint}`}
      className={CHOICE_CLASS}
      disabled={disabled}
      value={type.id}
      options={TYPES}
      onChange={(value) => onChange({ videoTypeId: value, ...(value === 'series' && { styleLora: true }) })}
    />
  )
}

const SOURCES = [
  { value: 'preset', label: 'Vorlage', title: 'Einen der Stil-Presets wählen.' },
  {
    value: 'reference',
    label: 'Referenz',
    title:
      'Ein Bild oder Video hochladen — Look, Farben und Kamera werden daraus gelesen, statt aus einer Vorlage.',
  },
] as const

const ANALYSES = ['reference_analysis', 'target_analysis', 'editing_plan'] as const

/**
 * Shows the brief's reference in the shape of an attachment. It is ready at once, because a
 * reference enters the brief after it has been described.
 */
const itemOf = ({ reference }: RowProps['brief']): AttachmentSlotItem | null =>
  reference && {
    fileName: reference.name,
    ...pick(reference, ['kind', 'thumbnailUrl', 'sourcePath', 'saved']),
    state: 'ready',
  }

/** Where the film's look comes from. */
export function LookRows({ brief, onChange, disabled }: RowProps) {
  const [wantsReference, setWantsReference] = useState(false)
  const [prepared, setPrepared] = useState<AttachmentSlotItem | null>(null)
  const [error, setError] = useState('')
  // A reference in the brief decides by itself; the wish matters while there is none, such as
  // right after switching over.
  const isReference = Boolean(brief.reference) || wantsReference
  const taken = useRef(0)
  /** For whoever only looks at the templates. */
  const former = useRef<typeof brief.reference>(null)
  /** Whoever removes a file that is still being looked at wants it neither then nor later. */
  const forget = () => {
    // Raising the counter is what cancels: take compares its own number with it after the wait.
    taken.current++
    setPrepared(null)
    setError('')
  }
  const take = async ([file]: File[]) => {
    if (!file) return
    forget()
    // Read after forget has raised the counter, so this number belongs to this file alone. If a
    // first file holds 1 and a second one raises the counter to 2, the first answer no longer
    // matches.
    const own = taken.current
    const kind = file.type.startsWith('image/') ? 'image' : 'video'
    setPrepared({ fileName: file.name, kind, state: 'optimizing' })
    // Both outcomes become a pair, so a rejection ends as a message in the form instead of
    // escaping from a promise that the caller does not wait for.
    const [reference, problem] = await describeReferenceFile(file).then(
      (found) => [found, ''] as const,
      (reason) => [null, inWords(reason)] as const,
    )
    // Another file, a removal or a switch of the source came in between, and this answer must not
    // touch the brief.
    if (own !== taken.current) return
    forget()
    if (reference) onChange({ reference, engineId: null })
    else setError(problem)
  }
  return (
    <>
      <LabeledRow label="Stil">
        <SegmentedControl
          ariaLabel="Stil"
          disabled={disabled}
          value={isReference ? 'reference' : 'preset'}
          options={SOURCES}
          onChange={(source) => {
            // Choosing the side that is already shown must not run the swap below, which would
            // take the current reference away.
            if (isReference === (source === 'reference')) return
            forget()
            setWantsReference(source === 'reference')
            // Swaps the brief's reference with the one put aside. Leaving with reference A sends
            // null and keeps A; coming back sends A and keeps null. The order matters, as former
            // has to be read before it is overwritten.
            onChange({ reference: former.current })
            former.current = brief.reference
          }}
        />
      </LabeledRow>
      {isReference ? (
        <LabeledRow label="Referenz">
          <AttachmentSlot
            compact
            label="Bild oder Video"
            accept="image/*,video/*"
            disabled={disabled}
            video={prepared ?? itemOf(brief)}
            onAttach={(files) => void take(files)}
            onRemove={() => {
              forget()
              // Without this, removing a reference that came with the brief would make the form
              // jump to the templates.
              setWantsReference(true)
              onChange({ reference: null })
            }}
          />
        </LabeledRow>
      ) : (
        <LabeledRow label="Vorlage">
          <StylePicker
            value={brief.styleId}
            disabled={disabled}
            onChange={(styleId) => onChange({ styleId, engineId: null })}
          />
        </LabeledRow>
      )}
      {isReference && !prepared && (
        <LabeledRow label="oder">
          <SavedItemPicker
            kinds={ANALYSES}
            emptyHint="Noch keine Analyse gespeichert. Im Pro-Chat steht unter jeder Analyse „speichern“."
            disabled={disabled}
            onPick={(item) => {
              // No running upload can overtake this choice, since the picker is not rendered while
              // a file is being prepared.
              const reference = savedReferenceFor(item)
              if (!reference) return { ok: false, error: 'Dieser Eintrag hat keine Analyse.' }
              setError('')
              onChange({ reference, engineId: null })
            }}
          />
        </LabeledRow>
      )}
      {error && <p className="text-error text-xs">{`Referenz konnte nicht übernommen werden: ${error}`}</p>}
    </>
  )
}
