/*
 * Shows the row of controls above the canvas. The zoom and the safe areas belong to the parent and
 * are changed through callbacks, whereas the blur switch reads and writes the shared view store
 * directly; time and zoom come from the stage.
 */
import { Dropdown, IconButton } from '@/ui/shell/kit'
import { formatGraphicTimecode } from '../editing'
import { ToolsRow } from '../tools'
import { graphicViewStore, useGraphicView } from '../view'
import { useStage } from './stage'

/**
 * The value 0 is no real zoom but the entry for fitting; `value || null` below turns it into null
 * before it reaches onZoom.
 */
const ZOOM_PRESETS = [
  { value: 0, label: 'Anpassen' },
  { value: 0.5, label: '50%' },
  { value: 1, label: '100%' },
  { value: 2, label: '200%' },
]

interface ToolbarProps {
  fits: boolean
  onZoom: (zoom: number | null) => void
  showsSafeAreas: boolean
  onToggleSafeAreas: () => void
}

/**
 * The placeholder carries the rounded percentage for a zoom that is not among the presets: 0.333
 * gives 33%.
 */
export function Toolbar({ fits, onZoom, showsSafeAreas, onToggleSafeAreas }: ToolbarProps) {
  const { comp, time, place } = useStage()
  const blurs = useGraphicView((view) => view.previewMotionBlur)
  return (
    <div className="flex h-9 shrink-0 items-center gap-1 border-line border-b bg-surface-1 px-2">
      <Dropdown
        title="Zoom"
        aria-label="Zoom"
        width="w-32"
        className="h-7! w-28"
        value={fits ? 0 : place.zoom}
        placeholder={`${Math.round(place.zoom * 100)}%`}
        options={ZOOM_PRESETS}
        onChange={({ value }) => onZoom(value || null)}
      />
      <IconButton
        icon="crop_free"
        size="xs"
        pressed={showsSafeAreas}
        title="Sichere Bereiche"
        onClick={onToggleSafeAreas}
      />
      <IconButton
        icon="blur_on"
        size="xs"
        pressed={blurs}
        title="Bewegungsunschärfe in der Vorschau"
        onClick={() => graphicViewStore.set({ previewMotionBlur: !blurs })}
      />
      <ToolsRow />
      <span data-gfx-timecode="" className="ml-auto pl-2 font-mono text-muted text-xs tabular-nums">
        {formatGraphicTimecode(time, comp.fps)}
      </span>
    </div>
  )
}
