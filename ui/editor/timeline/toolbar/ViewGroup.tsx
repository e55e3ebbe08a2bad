import { hundredths } from '@/common/basics'
import { useRunCommand } from '@/ui/editor/commands'
import { useEditor, usePxPerSec, ZOOM_MAX, ZOOM_MIN } from '@/ui/editor/state'
import { useWithKey } from '@/ui/settings'
import { InlineNumberField } from '@/ui/shell/kit'
import type { ToolbarFacts } from './facts'
import type { ViewKey } from './fitting'
import { PlayheadTimecode } from './TimecodeField'
import { ToolButton } from './ToolButton'
import { sliderToZoom, zoomToSelection, zoomToSlider } from './zoom'

interface Props {
  facts: ToolbarFacts
  shown: ReadonlySet<ViewKey>
  visibleWidth(): number
}

export function ViewGroup({ facts, shown, visibleWidth }: Props) {
  const editor = useEditor()
  const { zoom, dispatch } = editor
  const run = useRunCommand()
  const pxPerSec = usePxPerSec()
  // Of hours that fit into the window, a second is less than a pixel.
  const shownZoom = pxPerSec < 1 ? hundredths(pxPerSec) : Math.round(pxPerSec)
  const withKey = useWithKey()
  const scrubTitle = facts.scrubs ? 'Audio Scrubbing: ON (toggle off)' : 'Audio Scrubbing: OFF (toggle on)'
  return (
    <div role="toolbar" aria-label="Ansicht" className="flex min-w-0 items-center justify-end gap-0.5">
      {shown.has('timecode') && <PlayheadTimecode />}
      {shown.has('fpsBadge') && (
        <span title="Project frame rate" className="px-1 text-[11px] whitespace-nowrap text-muted">
          {facts.fps} fps
        </span>
      )}
      {shown.has('audioScrub') && (
        <ToolButton
          icon={facts.scrubs ? 'volume_up' : 'volume_off'}
          title={scrubTitle}
          active={facts.scrubs}
          onClick={() => dispatch({ type: 'TOGGLE_AUDIO_SCRUB' })}
        />
      )}
      {shown.has('zoomOut') && (
        <ToolButton icon="zoomOut" title="Zoom Out (Ctrl+Scroll)" onClick={() => run('timeline.zoomOut')} />
      )}
      {shown.has('zoomSlider') && (
        <input
          type="range"
          min={0}
          max={1}
          step={0.001}
          value={zoomToSlider(pxPerSec)}
          title={`Zoom: ${shownZoom} px/sec`}
          aria-label="Zoom"
          onChange={(event) => zoom.setPxPerSec(sliderToZoom(Number(event.target.value)))}
          className="h-1 w-20 accent-accent"
        />
      )}
      {shown.has('zoomValue') && (
        <InlineNumberField
          value={shownZoom}
          min={ZOOM_MIN}
          max={ZOOM_MAX}
          decimals={2}
          title="Zoom in px/Sek. — klicken zum Bearbeiten"
          onChange={zoom.setPxPerSec}
          className="w-8 text-[11px]"
        />
      )}
      {shown.has('zoomIn') && (
        <ToolButton icon="zoomIn" title="Zoom In (Ctrl+Scroll)" onClick={() => run('timeline.zoomIn')} />
      )}
      {shown.has('zoomToSel') && (
        <ToolButton
          icon="center_focus_strong"
          title={facts.hasSelection ? 'Zoom to selection' : 'Zoom to selection (select a clip first)'}
          disabled={!facts.hasSelection}
          onClick={() => zoomToSelection(editor, visibleWidth())}
        />
      )}
      {shown.has('fitToWindow') && (
        <ToolButton
          icon="fit"
          title={withKey('Fit timeline to window', 'timeline.fitToWindow')}
          disabled={!facts.hasDuration}
          onClick={() => run('timeline.fitToWindow')}
        />
      )}
    </div>
  )
}
