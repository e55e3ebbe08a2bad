/*
 * Shows the controls above the timeline: the time as an editable field, play, the switch for shy
 * layers and the zoom. The time and the shy switch are read from the shared view store, while the
 * scale comes in as `pxPerSecond` and goes back out through `onZoom`. Slider and number field edit
 * the same scale, and both pass through `zoomTo`.
 */
import { clamp } from '@/common/basics'
import type { FrameRate, GraphicCompBody } from '@/common/graphics'
import { parseTimeInput, secondsToTicks } from '@/common/time'
import { InlineNumberField, Slider, SmallIconButton } from '@/ui/shell/kit'
import { formatGraphicTimecode, GraphicPlayButton } from '../../editing'
import { CommitTextField } from '../../properties'
import { hideShyLayers, useGraphicView } from '../../view'
import { MAX_PX_PER_SECOND, MIN_PX_PER_SECOND } from '../axis/timeView'

function TimeField({ fps, onSeek }: { fps: FrameRate; onSeek: (ticks: number) => void }) {
  const shown = useGraphicView(({ time }) => formatGraphicTimecode(time, fps))
  return (
    <CommitTextField
      label="Zeit"
      title="Zeit: Stunden, Minuten, Sekunden, Bilder"
      width={92}
      value={shown}
      className="text-center tabular-nums"
      onCommit={(text) => {
        // Graphics last seconds: two numbers are those and pictures.
        const whole = text.trim().replace(/^\d+[:;]\d+$/, '0:0:$&')
        // "4:12" has become "0:0:4:12" here, so it is read as 4 seconds and 12 pictures; other
        // forms reach the parser as typed, apart from trimmed spaces.
        const seconds = parseTimeInput(whole, fps.num / fps.den)
        // Text that can't be parsed gives null and leaves the time where it is.
        if (seconds !== null) onSeek(secondsToTicks(seconds))
      }}
    />
  )
}

interface ToolbarProps {
  comp: GraphicCompBody
  pxPerSecond: number
  onZoom: (pxPerSecond: number) => void
  onSeek: (ticks: number) => void
}

export function Toolbar({ comp, pxPerSecond, onZoom, onSeek }: ToolbarProps) {
  const hideShy = useGraphicView((view) => view.hideShy)
  // Keeps the scale in its limits whichever control it comes from. The slider works on the
  // exponent of two, so one step of 0.05 multiplies the scale by about 1.035 anywhere on its way,
  // instead of adding a fixed number of pixels.
  const zoomTo = (value: number) => onZoom(clamp(value, MIN_PX_PER_SECOND, MAX_PX_PER_SECOND))
  return (
    <div className="flex h-9 shrink-0 items-center gap-1.5 border-line border-b px-2">
      <TimeField fps={comp.fps} onSeek={onSeek} />
      <GraphicPlayButton comp={comp} />
      <span className="flex-1" />
      <SmallIconButton
        icon={hideShy ? 'person_off' : 'person'}
        iconSize={16}
        title="Scheue Ebenen ausblenden"
        pressed={hideShy}
        onClick={() => hideShyLayers(comp, !hideShy)}
      />
      <Slider
        layout="inline"
        label="Zoom"
        className="w-56"
        min={Math.log2(MIN_PX_PER_SECOND)}
        max={Math.log2(MAX_PX_PER_SECOND)}
        step={0.05}
        value={Math.log2(pxPerSecond)}
        valueText={`${Math.round(pxPerSecond)} px/s`}
        onChange={(exponent) => zoomTo(2 ** exponent)}
        valueSlot={
          <InlineNumberField
            value={pxPerSecond}
            unit=" px/s"
            min={MIN_PX_PER_SECOND}
            max={MAX_PX_PER_SECOND}
            title="Pixel pro Sekunde"
            onChange={zoomTo}
            className="w-16"
          />
        }
      />
    </div>
  )
}
