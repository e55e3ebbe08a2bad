import { CAPTION_STYLE, type CaptionData, type CaptionStyle, litWords } from '@/common/captions'
import { actionWith } from '@/common/editing'
import type { TimelineClip } from '@/common/project'
import { CheckRow, FixedSection, FontPicker, rowsOf } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { choicesOf } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { useChosenClips } from '../panel/chosenClips'
import { WordsField } from './WordsField'

const TEXTS = ['text'] as const
const POSITIONS = choicesOf({ top: 'Oben', center: 'Mitte', bottom: 'Unten' })
const ALIGNMENTS = choicesOf({ left: 'Links', center: 'Mitte', right: 'Rechts' })

export function CaptionSection() {
  const { clip } = useClip()
  const { apply } = useEditor()
  const captions = useChosenClips(TEXTS).clips.filter(({ captionData }) => captionData)
  const { words = [], style } = clip.captionData ?? {}
  const look: Required<CaptionStyle> = { ...CAPTION_STYLE, ...style }
  const change = (what: string, captionOf: (clip: TimelineClip) => CaptionData, clips = captions) =>
    apply(
      clips.map((clip) => actionWith('UPDATE_CAPTION', { clipId: clip.id, caption: captionOf(clip) })),
      { merge: `caption|${clips.map(({ id }) => id)}|${what}` },
    )
  const restyle = (next: CaptionStyle) => change(`${Object.keys(next)}`, () => ({ style: next }))
  const rows = rowsOf(look, restyle)
  const isLit = look.isLit && words.length > 0
  const light = (isOn: boolean) =>
    change('words', ({ duration, captionData }) => ({
      style: { isLit: isOn },
      ...(isOn && { words: litWords(captionData!, duration) }),
    }))
  return (
    <FixedSection title="Untertitel" icon="subtitles" onReset={() => restyle(CAPTION_STYLE)}>
      <WordsField
        clip={clip}
        label="Untertitel"
        onWrite={({ captionData: { style: _, ...said } = {} }) => change('text', () => said, [clip])}
      />
      <CheckRow label="Gesprochenes Wort hervorheben" checked={isLit} onChange={light} />
      {isLit && rows.color('highlightColor', 'Farbe des Wortes')}
      {rows.segments('position', 'Position', POSITIONS)}
      {rows.segments('alignment', 'Ausrichtung', ALIGNMENTS)}
      <FontPicker value={look.font} onPick={(font) => restyle({ font })} />
      {rows.slider('size', 'Größe', { min: 10, max: 72, unit: '', initial: CAPTION_STYLE.size })}
      {rows.color('color', 'Textfarbe')}
    </FixedSection>
  )
}
