/*
 * Controls whether the words of a text appear one after another, when each does and with which
 * movement. The times in `wordTimes` are the switch: without them only the checkbox is shown. The
 * movement is kept apart in `wordAnim` and passes through resolveTextInPreset before it is shown.
 * While an animator is set, a note replaces all the controls.
 */
import { CheckRow, FixedSection, NumberRow } from '@/ui/editor/kit'
import { resolveTextInPreset, TEXT_IN_PRESETS, type WordAnimation } from '@/ui/render/text'
import { ChoiceRow } from '@/ui/shell/kit'
import { useClip, useLast } from '../panel/ClipContext'
import { AnimatorNote, hasAnimator } from './TextProps'
import { TimesField } from './TimesField'
import { revealSwitched, wayInOf } from './wordEdits'

const NAMES: Record<string, string> = {
  fade: 'Einblenden',
  'fade-slide': 'Einblenden + Gleiten',
  pop: 'Pop',
  rise: 'Aufsteigen',
}

/**
 * Only the types listed here get a row for the distance, and `field` says which axis it edits. For
 * 'fade' and 'pop' the lookup gives nothing and the row is left out.
 */
const DISTANCES: Record<string, { label: string; field: 'dx' | 'dy' }> = {
  'fade-slide': { label: 'Weg (von rechts)', field: 'dx' },
  rise: { label: 'Weg (von unten)', field: 'dy' },
}

/** Lets each word come at its own time. */
export function WordRevealSection() {
  const { clip, changeProps } = useClip()
  const times = clip.props?.wordTimes as number[] | undefined
  const last = useLast('word times', times)
  // Two forms are in use: the stored one goes to wayInOf when the type changes, the resolved one
  // fills the fields.
  const stored = clip.props?.wordAnim as WordAnimation | undefined
  const animation = resolveTextInPreset(stored)
  const distance = DISTANCES[animation.type]
  // The patch is laid over the resolved animation, so changing the duration to 0.3 also stores the
  // type and distances now shown.
  const change = (patch: WordAnimation) =>
    changeProps({ wordAnim: resolveTextInPreset({ ...animation, ...patch }) })
  // Must stay below the hooks, which React needs to run in the same order on every render.
  if (hasAnimator(clip.props ?? {}))
    return (
      <FixedSection title="Wörter" icon="match_word">
        <AnimatorNote />
      </FixedSection>
    )
  // Choosing the current type again writes nothing. Emptying the times stores null, which also
  // unticks the checkbox and hides the rows below it.
  return (
    <FixedSection title="Wörter" icon="match_word">
      <CheckRow
        label="Wörter nacheinander"
        title="Jedes Wort erscheint zu seiner eigenen Zeit"
        checked={Boolean(times?.length)}
        onChange={(isOn) => changeProps(revealSwitched(clip, isOn, last))}
      />
      {Boolean(times?.length) && (
        <>
          <ChoiceRow
            label="Animation"
            value={animation.type}
            options={TEXT_IN_PRESETS.map((value) => ({ value, label: NAMES[value] }))}
            onChange={(value) =>
              value !== animation.type && changeProps({ wordAnim: wayInOf(stored, value) })
            }
          />
          <NumberRow
            label="Dauer"
            ariaLabel="Dauer eines Worts"
            unit=" s"
            min={0}
            step={0.01}
            value={animation.durationS}
            onChange={(durationS) => change({ durationS })}
          />
          {distance && (
            <NumberRow
              label={distance.label}
              unit=" px"
              value={animation[distance.field]}
              onChange={(value) => change({ [distance.field]: value })}
            />
          )}
          <TimesField
            times={times}
            title="Sekunden ab Clipbeginn, eine pro Wort"
            onCommit={(next) => changeProps({ wordTimes: next.length ? next : null })}
          />
        </>
      )}
    </FixedSection>
  )
}
