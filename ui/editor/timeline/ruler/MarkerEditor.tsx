/*
 * Shows a popover that edits one timeline marker: its label, category and color, with a button
 * that removes it. It keeps no draft. Each change is dispatched to the stage's editor as it is
 * made, and the fields then show the marker that comes back through the props. Closing therefore
 * neither saves nor undoes anything; it just tells the parent to take the box away.
 */
import { actionWith } from '@/common/editing'
import { MARKER_CATEGORY_COLORS, markerColor } from '@/common/markers'
import type { Marker, MarkerCategory } from '@/common/project'
import { cx, PlainButton, PopoverSurface, SmallButton, TextInput, usePopoverPosition } from '@/ui/shell/kit'
import { useStage } from '../stage'

/** A small box under a marker's pin, whole wherever that lies in the window. Its edits show at once. */
export function MarkerEditor({ marker, x, onClose }: { marker: Marker; x: number; onClose(): void }) {
  const { dispatch } = useStage().editor
  const markerId = marker.id
  // Sends just the changed fields, so that typing a label puts neither color nor time into the
  // payload.
  const update = (updates: Partial<Marker>) =>
    dispatch({ type: 'UPDATE_MARKER', payload: { markerId, updates } })
  // The hook's trigger is an empty span, not the pin itself. It starts 80px left of the pin but
  // never left of 0: a pin at x 200 puts it at 120, one at x 50 at 0.
  const popover = usePopoverPosition<HTMLSpanElement>(true, onClose, { align: 'left', estimatedHeight: 130 })
  return (
    <>
      <span
        ref={popover.triggerRef}
        style={{ left: Math.max(0, x - 80) }}
        className="pointer-events-none absolute inset-y-0"
      />
      <PopoverSurface
        popover={popover}
        width={180}
        role="dialog"
        label="Marker"
        className="flex flex-col gap-2 overflow-y-auto p-2"
      >
        <TextInput
          autoFocus
          value={marker.label ?? ''}
          placeholder="Marker label..."
          aria-label="Marker label"
          onChange={(label) => update({ label })}
          onKeyDown={({ key }) => key === 'Enter' && onClose()}
          size="xs"
        />
        <div className="flex flex-wrap gap-1">
          {Object.entries(MARKER_CATEGORY_COLORS).map(([id, color]) => {
            // A marker without a category is compared as 'default'.
            const current = (marker.category ?? 'default') === id
            return (
              <PlainButton
                key={id}
                aria-pressed={current}
                onClick={() =>
                  dispatch(actionWith('SET_MARKER_CATEGORY', { markerId, category: id as MarkerCategory }))
                }
                style={{ '--category': color } as React.CSSProperties}
                className={cx(
                  'rounded border px-1.5 text-[10px] text-(--category)',
                  current ? 'border-(--category) bg-(--category)/20' : 'border-transparent hover:bg-text/8',
                )}
              >
                {id}
              </PlainButton>
            )
          })}
        </div>
        <div className="flex items-center gap-2 font-mono text-[11px] text-muted">
          <input
            type="color"
            title="Marker-Farbe"
            aria-label="Marker-Farbe"
            value={markerColor(marker)}
            onChange={(event) => update({ color: event.target.value })}
            className="h-5 w-7 cursor-pointer bg-transparent"
          />
          {marker.time.toFixed(2)}s
        </div>
        <div className="flex justify-between">
          <SmallButton
            variant="danger"
            onClick={() => {
              // The parent finds the marker by its id, so the removal alone would take the box
              // away. Closing clears that id as well; otherwise a marker that returns under the
              // same id would open the box again.
              dispatch({ type: 'REMOVE_MARKER', payload: { markerId } })
              onClose()
            }}
          >
            Löschen
          </SmallButton>
          <SmallButton variant="primary" onClick={onClose}>
            Done
          </SmallButton>
        </div>
      </PopoverSurface>
    </>
  )
}
