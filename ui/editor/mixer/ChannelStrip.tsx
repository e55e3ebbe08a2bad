/*
 * Draws one column of the mixer, for a single track or, with a null trackId, for the sum. One
 * level from useTrackLevel feeds each meter in the strip, so the meters under L, R and the rest
 * move together and do not show separate channels. Volume, mute and solo come in through props and
 * changes go out through the callbacks; the strip keeps no mixer state itself.
 */
import { clamp } from '@/common/basics'
import { cx, PlainButton } from '@/ui/shell/kit'
import { FLOOR_DB, useTrackLevel } from './useTrackLevel'
import { VolumeFader } from './VolumeFader'

const SEGMENTS = 20
const TOP_DB = 6

/**
 * Segments 0 to 14 are green, 15 to 17 yellow and 18 to 19 red: segment 17 lies at 85, segment 18
 * at 90.
 */
const colourOf = (segment: number) => {
  const place = (segment / SEGMENTS) * 100
  return place > 88 ? '#ef4444' : place > 70 ? '#eab308' : '#22c55e'
}

/** How many segments a level lights, from the bottom. */
const litSegments = (level: number) =>
  Math.round((SEGMENTS * (clamp(level, FLOOR_DB, TOP_DB) - FLOOR_DB)) / (TOP_DB - FLOOR_DB))

function LevelMeter({ level = FLOOR_DB }: { level?: number }) {
  // At -27 dB, 33 of the 66 dB between floor and top are filled, so 10 of 20 segments light. The
  // floor lights none.
  const lit = litSegments(level)
  return (
    <div aria-hidden="true" data-level={level} className="flex h-20 w-1.5 flex-col-reverse gap-px">
      {Array.from({ length: SEGMENTS }, (_, segment) => (
        <span
          key={segment}
          className="flex-1 rounded-[1px]"
          style={{ background: colourOf(segment), opacity: segment < lit ? 1 : 0.09 }}
        />
      ))}
    </div>
  )
}

const CHANNELS: Readonly<Record<number, readonly string[]>> = {
  6: ['L', 'R', 'C', 'LFE', 'Ls', 'Rs'],
  8: ['L', 'R', 'C', 'LFE', 'Lss', 'Rss', 'Lrs', 'Rrs'],
}
/**
 * The first five characters are kept, then any digits that end the rest: "Dialog 12" becomes
 * "Dialo 12", and "A1" stays "A1".
 */
const NAME_LENGTH = 5

/** Its number tells a track from its neighbours. */
const shortName = (name: string) =>
  [name.slice(0, NAME_LENGTH).trim(), /\d+$/.exec(name.slice(NAME_LENGTH))?.[0]].filter(Boolean).join(' ')

interface ChannelStripProps {
  /** Null for the sum of all tracks. */
  trackId: string | null
  name: string
  channelCount?: number
  /**
   * In percent. The fader shows it rounded, the sum's meter uses it as it is.
   */
  volume: number
  isMuted?: boolean
  isSolo?: boolean
  onVolume: (percent: number) => void
  /**
   * Used for tracks only, as the sum has no buttons.
   */
  onMute?: () => void
  onSolo?: () => void
}

export function ChannelStrip(props: ChannelStripProps) {
  const { trackId, name, channelCount = 2, volume, isMuted = false, isSolo = false } = props
  // Track levels already contain their fader, so their gain is 1. The sum is scaled here: a volume
  // of 50 gives 0.5, about 6 dB lower.
  const heard = useTrackLevel(trackId, trackId === null ? Math.max(0, volume) / 100 : 1)
  // A muted strip drops to the floor at once, whatever level is still published.
  const level = isMuted ? FLOOR_DB : heard
  // Null picks the plain layout, a fader between two meters. More than two channels get a labelled
  // meter each; a count that CHANNELS lacks, such as 4, gets L and R.
  const labels = channelCount > 2 ? (CHANNELS[channelCount] ?? ['L', 'R']) : null
  const fader = (
    <VolumeFader
      value={Math.round(volume)}
      onChange={props.onVolume}
      label={labels ? 'Master' : undefined}
      name={`Lautstärke von ${name}`}
    />
  )
  const button = (label: string, title: string, isOn: boolean, tone: string, onClick?: () => void) => (
    <PlainButton
      title={title}
      aria-label={`${name}: ${title}`}
      aria-pressed={isOn}
      onClick={onClick}
      className={cx('size-6 rounded font-semibold text-[11px]', isOn ? tone : 'bg-text/8 text-muted')}
    >
      {label}
    </PlainButton>
  )
  return (
    <section
      aria-label={name}
      className={cx(
        'flex shrink-0 flex-col items-center gap-2 rounded-lg px-2 py-2',
        trackId === null ? 'bg-accent/8' : 'bg-text/4',
      )}
    >
      <span title={name} className="whitespace-nowrap text-[11px]">
        {trackId === null ? 'MST' : shortName(name)}
      </span>
      {labels ? (
        <>
          <div className="flex h-[90px] gap-1">
            {labels.map((label) => (
              <div key={label} className="flex flex-col items-center gap-0.5">
                <LevelMeter level={level} />
                <span className="text-[9px] text-muted">{label}</span>
              </div>
            ))}
          </div>
          {fader}
        </>
      ) : (
        <div className="flex items-end gap-1.5">
          <LevelMeter level={level} />
          {fader}
          <LevelMeter level={level} />
        </div>
      )}
      {trackId !== null && (
        <div className="flex gap-1">
          {button('M', 'Stumm', isMuted, 'bg-error text-surface', props.onMute)}
          {button('S', 'Solo', isSolo, 'bg-accent text-on-accent', props.onSolo)}
        </div>
      )}
    </section>
  )
}
