/*
 * Offers ready-made animations as cards and lets the length of the chosen ones be set. Both parts
 * work on all clips that are meant, not just the one shown: they calculate a new animation from
 * each clip's own record and hand one action per clip to applyEach. A click on a card also plays
 * the result once on the shown clip. Texts, shapes and pictures share the same grid and differ in
 * the sample on the cards and in how the category is picked.
 */
import { useState } from 'react'
import { actionWith, type EditorAction } from '@/common/editing'
import { ANIMATION_CATEGORIES } from '@/common/panels'
import type { ClipAnimation, ClipLoopAnimation, TimelineClip } from '@/common/project'
import { FixedSection } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { CategoryTabs, Icon, SearchField, useStoredChoice } from '@/ui/shell/kit'
import { CardSection } from '../panel/CardSection'
import { useClip } from '../panel/ClipContext'
import { AnimationCard, CardFrame } from './AnimationCard'
import { playOnce } from './playOnce'
import {
  type AnimationSlot,
  type CatalogPreset,
  currentPresetFor,
  presetsFor,
  slotOf,
  withoutPreset,
  withPreset,
} from './slots'
import { AnimationTimelineSlider, LoopTimelineSlider } from './TimingBars'
import { clampAnimationDuration, withLoopEdge } from './timing'

const KINDS = ANIMATION_CATEGORIES.map(({ id, name }) => ({ id, value: id, label: name }))

/**
 * The action carries the clip's whole animation rather than a change to it, so callers must
 * include the other slots that are to stay.
 */
const animated = ({ id: clipId }: TimelineClip, animation?: ClipAnimation): EditorAction =>
  actionWith('UPDATE_CLIP_ANIMATION', { clipId, animation })

/** How long the chosen animations last. */
export function AnimationTimingSection() {
  const { clip, meant, applyEach } = useClip()
  const { animation, duration } = clip
  /** Each of the chosen clips has a length of its own, and maybe another animation. */
  const change = (
    slot: AnimationSlot,
    timed: (own: ClipLoopAnimation, one: TimelineClip) => ClipLoopAnimation,
  ) =>
    applyEach(
      meant().flatMap((one) => {
        // A clip with nothing in this slot gives no action: dragging changes lengths, but never
        // hands an animation to a clip that has none.
        const own = one.animation?.[slot]
        return own ? animated(one, { ...one.animation, [slot]: timed(own, one) }) : []
      }),
      { merge: `timing|${clip.id}|${slot}` },
    )
  // Always there, so that the cards below stay where they were clicked.
  return (
    <FixedSection title="Zeitverlauf" icon="clock">
      <AnimationTimelineSlider
        clipDuration={duration}
        currentAnimation={animation}
        onUpdateAnimation={(slot, { durationMs = 0 }) =>
          change(slot, (own, one) => {
            // A combination is limited like a way in, since it has no side of its own.
            const side = slot === 'out' ? slot : 'in'
            // The limit comes from each clip itself, whose duration is in seconds while animations
            // count in milliseconds. With a way out of 1500 ms in a clip of 4 s, a way in dragged
            // to 9999 ms gets 2500 ms.
            const fitting = clampAnimationDuration(durationMs, side, one.animation, one.duration * 1000)
            return { ...own, durationMs: fitting }
          })
        }
      />
      {animation?.loop?.presetId && (
        <LoopTimelineSlider
          clipDuration={duration}
          loopAnimation={animation.loop}
          onChange={(edge, ms) =>
            change('loop', (own, one) => withLoopEdge(own, edge, ms, one.duration * 1000))
          }
        />
      )}
    </FixedSection>
  )
}

interface PresetGridProps {
  /** One of the sub-categories. */
  kind: string
  /**
   * Also finds presets by their tag, whether written large or small.
   */
  search: string
  textMode?: boolean
}

function PresetGrid({ kind, search, textMode }: PresetGridProps) {
  const { clip, meant, applyEach } = useClip()
  const editor = useEditor()
  // The marked card follows the shown clip alone; others that are meant may have another preset.
  const current = currentPresetFor(kind, clip.animation)
  const isText = clip.type === 'text'
  /** Each of the chosen clips has a length and other animations of its own, and titles have other presets. */
  const set = (animationOf: (one: TimelineClip) => TimelineClip['animation']) =>
    applyEach(
      meant().flatMap((one) => ((one.type === 'text') === isText ? animated(one, animationOf(one)) : [])),
    )
  const choose = (preset: CatalogPreset) => {
    // The duration goes in as seconds here, unlike in the timing section above.
    const animationOf = (one: TimelineClip) => withPreset(one.animation, kind, preset, one.duration)
    set(animationOf)
    // The clip in this closure is still the one from before the change, so the new animation is
    // put into a copy for playing. Passing the bare clip would play the old animation.
    playOnce(editor, { ...clip, animation: animationOf(clip) }, slotOf(kind))
  }
  return (
    <div className="grid grid-cols-2 gap-2">
      <CardFrame
        label="Keine"
        isSelected={!current}
        onClick={() => set(({ animation }) => animation && withoutPreset(animation, kind))}
      >
        <Icon name="block" size={24} className="text-muted" />
      </CardFrame>
      {presetsFor(kind, search).map((preset) => (
        <AnimationCard
          key={preset.id}
          preset={preset}
          isSelected={preset.id === current}
          textMode={textMode}
          onClick={choose}
        />
      ))}
    </div>
  )
}

function AnimationSection({ textMode }: { textMode: boolean }) {
  // Texts and shapes share this stored category, so both open at the one used last. The search
  // text is local to the section and stays when the category changes.
  const [{ id: kind }, setKind] = useStoredChoice('zq_animation_kind', KINDS)
  const [search, setSearch] = useState('')
  return (
    <FixedSection title="Animation" icon="transitions">
      <CategoryTabs categories={KINDS} activeId={kind} onSelect={setKind} />
      <SearchField value={search} onChange={setSearch} placeholder="Animation suchen…" wrapper={false} />
      <PresetGrid kind={kind} search={search} textMode={textMode} />
    </FixedSection>
  )
}

/** Ready-made ways for a text to come, go and move. */
export const TextAnimationSection = () => <AnimationSection textMode />
export const ShapeAnimationSection = () => <AnimationSection textMode={false} />

/** The same for pictures, in a tab for each kind. */
export const PictureAnimationSection = ({ tab: kind = 'einblenden' }: { tab?: string }) => (
  <CardSection title={KINDS.find(({ id }) => id === kind)?.label} tab={kind}>
    {(search) => <PresetGrid kind={kind} search={search} />}
  </CardSection>
)
