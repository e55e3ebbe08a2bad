/*
 * Offers effects that accent a change of speed and tunes the chosen one. The effect is stored as
 * the clip's transition, with an id, an intensity and a duration; cards, sliders and the delete
 * button all write it through `changeEffect`. A card under the pointer plays a sample, computed by
 * `speedAccentAt` from the id and a made-up course of force, independent of the clip's real speed.
 */
import { type CSSProperties, useState } from 'react'
import { seededRandom } from '@/common/random'
import { isAsRecorded } from '@/common/speed'
import { FixedSection, rowsOf, useElapsed } from '@/ui/editor/kit'
import { speedAccentAt } from '@/ui/editor/preview'
import { PREVIEW_PICTURES, previewPictureIndex } from '@/ui/pictures'
import { CardFrame } from '../animation/AnimationCard'
import { ArmedButton } from './ArmedButton'
import { useClipSpeed } from './useClipSpeed'

const SPEED_EFFECTS = [
  { id: 'flash-zoom', nameDe: 'Flash-Zoom', description: 'Dramatischer Zoom mit Blitz bei Tempowechsel' },
  { id: 'glitch', nameDe: 'Glitch', description: 'Digitale Verzerrung bei Geschwindigkeitswechsel' },
  { id: 'whip', nameDe: 'Whip-Blur', description: 'Filmische Bewegungsunschärfe bei Tempowechsel' },
  { id: 'shockwave', nameDe: 'Schockwelle', description: 'Druckwellen-Effekt bei Geschwindigkeitswechsel' },
]

const CYCLE_MS = 2000
/**
 * The random part of a sample changes about 30 times a second, however often the screen is drawn.
 */
const BEAT_MS = 33
/** The sample is this much smaller than a film. */
const SMALLER = 6

/** The picture of a card while the speed of its clip seems to change. */
function useSampleStyle(effectId: string, isPlaying: boolean): CSSProperties | undefined {
  const elapsed = useElapsed(isPlaying)
  // Without elapsed time there is no style at all, and the card shows its plain picture.
  if (!elapsed) return undefined
  const phase = (elapsed % CYCLE_MS) / CYCLE_MS
  // Rises from 0 to 1 in the first tenth of the cycle, 200 ms, then falls along a square to 0 at
  // the half, and rests for the second. At phase 0.3 it is (1 - 0.2 / 0.4) squared, 0.25.
  const force = phase < 0.1 ? phase / 0.1 : Math.max(0, 1 - (phase - 0.1) / 0.4) ** 2
  // The beat's number is the seed, so frames within the same 33 ms get the same random values and
  // the picture doesn't tremble faster than that.
  const random = seededRandom(Math.floor(elapsed / BEAT_MS) + 1)
  const { x, y, rotation, scale, filter } = speedAccentAt(effectId, force, 1, random)
  // Only the shift is in pixels and has to shrink with the picture: 30 becomes 5. Rotation and
  // scale mean the same at any size.
  return {
    transform: `translate(${x / SMALLER}px, ${y / SMALLER}px) rotate(${rotation}deg) scale(${scale})`,
    filter,
  }
}

interface CardProps {
  entry: (typeof SPEED_EFFECTS)[number]
  isSelected: boolean
  onClick: () => void
}

function SpeedEffectCard({ entry: { id, nameDe }, isSelected, onClick }: CardProps) {
  // Each card keeps its own hover state, so pointing at one doesn't start the others.
  const [isOver, setOver] = useState(false)
  const style = useSampleStyle(id, isOver)
  return (
    <CardFrame label={nameDe} isSelected={isSelected} onClick={onClick} onHover={setOver}>
      <img
        src={PREVIEW_PICTURES[previewPictureIndex(id)]}
        alt=""
        draggable={false}
        className="size-full object-cover"
        style={style}
      />
    </CardFrame>
  )
}

export function SpeedEffectsSection() {
  const { speed, changeEffect } = useClipSpeed()
  const current = speed.transition
  // An effect whose id isn't in the list leaves this undefined: no card is marked and the sliders
  // are hidden, but the delete button stays, since it depends on `current` alone.
  const chosen = SPEED_EFFECTS.find(({ id }) => id === current?.effectId)
  // Also what a newly clicked card starts with, so changing from one effect to another keeps its
  // intensity and duration; 50 and 200 ms apply when there was none.
  const tuned = { intensity: current?.intensity ?? 50, durationMs: current?.durationMs ?? 200 }
  // The changed values are laid over the whole transition to keep its other fields; without a
  // transition nothing is sent.
  const rows = rowsOf(tuned, (values) => current && changeEffect({ ...current, ...values }))
  // Only adds a hint. Effects can still be chosen at normal speed.
  const isSteady = isAsRecorded(speed)
  return (
    <FixedSection
      title="Geschwindigkeitseffekte"
      icon="transitions"
      actions={
        current && (
          <ArmedButton
            icon="delete"
            title="Effekt entfernen"
            question="Wirklich entfernen? Nochmal klicken"
            onConfirm={() => changeEffect(null)}
          />
        )
      }
    >
      {isSteady && (
        <p className="text-[11px] text-muted">
          Dieser Clip läuft mit normaler Geschwindigkeit. Die Effekte zeigen sich, wo er schneller oder
          langsamer ist.
        </p>
      )}
      <div className="grid grid-cols-2 gap-2">
        {SPEED_EFFECTS.map((entry) => (
          <SpeedEffectCard
            key={entry.id}
            entry={entry}
            isSelected={entry === chosen}
            onClick={() => changeEffect(entry === chosen ? null : { effectId: entry.id, ...tuned })}
          />
        ))}
      </div>
      {current && chosen && (
        <>
          <hr className="border-line" />
          {rows.slider('intensity', 'Intensität', { min: 10, step: 5, initial: 50 })}
          {rows.slider('durationMs', 'Dauer', { min: 100, max: 500, step: 25, unit: 'ms', initial: 200 })}
          <p className="text-[11px] text-muted">{chosen.description}</p>
        </>
      )}
    </FixedSection>
  )
}
