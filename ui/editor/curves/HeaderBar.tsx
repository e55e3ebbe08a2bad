/*
 * Renders the bar above the graph: counts, clipboard buttons, easing, and the tools for the active
 * property. What concerns the selection or the view goes out through callbacks, while reversing,
 * roving, velocity and smoothing are applied to the editor state from here. Velocity and smoothing
 * first open a dialog, and their edits are made when it hands back its result. The tools read the
 * list of the active property, so what is offered depends on how many keyframes it has and whether
 * they are numbers.
 */
import { useState } from 'react'
import { actionWith } from '@/common/editing'
import { clipById } from '@/common/editing/effects'
import type { BezierHandles, EasingName, Keyframe, TimelineClip } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { cx, IconButton, SelectField, SmallButton } from '@/ui/shell/kit'
import { canRove, rove, setVelocity } from './edits'
import type { KeyframeLists, KeyframeRef } from './graph/curves'
import type { GraphMode } from './graph/plot'
import { EasePresetPicker } from './tools/EasePresetPicker'
import { KeyframeSmootherDialog } from './tools/KeyframeSmootherDialog'
import { KeyframeVelocityDialog } from './tools/KeyframeVelocityDialog'

const EASING_OPTIONS: readonly { value: EasingName; label: string }[] = [
  { value: 'linear', label: 'Linear' },
  { value: 'ease-in', label: 'Ease In' },
  { value: 'ease-out', label: 'Ease Out' },
  { value: 'ease-in-out', label: 'Ease In-Out' },
  { value: 'bezier', label: 'Bezier' },
  { value: 'hold', label: 'Hold' },
]

interface HeaderBarProps {
  clip: TimelineClip
  curves: KeyframeLists
  active: string | null
  selected: readonly KeyframeRef[]
  copiedCount: number
  /** Of the active property, for the tools that set up a single keyframe. */
  keyframeIndex: number
  mode: GraphMode
  onCopy: () => void
  onPaste: () => void
  onRemove: () => void
  /**
   * Here handles come only from a preset and then go with 'bezier'; the select field passes the
   * easing alone.
   */
  onEase: (easing: EasingName, handles?: BezierHandles) => void
  onMode: (mode: GraphMode) => void
  onClose: () => void
}

/**
 * Takes a single string, which is why the counts are built as template strings: a number followed
 * by text in JSX would arrive as two children.
 */
const Badge = ({ children }: { children: string }) => (
  <span className="rounded-full bg-accent/15 px-2 py-0.5 text-[11px] text-accent">{children}</span>
)

export function HeaderBar(props: HeaderBarProps) {
  const { clip, curves, active, selected, copiedCount, keyframeIndex, mode } = props
  const { apply, getState, inOneStep } = useEditor()
  // One state for both dialogs, so that at most one of them is open.
  const [open, setOpen] = useState<'velocity' | 'smoother' | null>(null)
  // An active property must have a list in curves. Without one the empty list hides Smooth and
  // Reverse through their length checks.
  const list = active ? curves[active]! : []
  // Undefined for an index outside of the list; the easing field then shows 'linear' and the
  // velocity dialog is not rendered.
  const keyframe = list[keyframeIndex]
  // Called as a function, not rendered as a component: a component defined in here would be a new
  // type on each render, and React would mount its button anew.
  const button = (label: string, title: string | undefined, onClick: () => void, isDisabled = false) => (
    <SmallButton variant="ghost" title={title} disabled={isDisabled} onClick={onClick}>
      {label}
    </SmallButton>
  )
  // Holds for an empty list as well. Smooth needs it because the smoother takes the list as
  // Keyframe<number>[], which the cast below doesn't check.
  const isNumeric = list.every(({ value }) => typeof value === 'number')
  return (
    <header className="flex min-h-9 shrink-0 flex-wrap items-center gap-1 border-b border-line px-2 text-xs">
      <h2 className="font-semibold">Graph Editor</h2>
      <span className="min-w-0 max-w-48 truncate px-1 text-muted">{clip.title}</span>
      {selected.length > 0 && <Badge>{`${selected.length} selected`}</Badge>}
      {copiedCount > 0 && <Badge>{`${copiedCount} copied`}</Badge>}
      <span className="flex-1" />
      {button('Kopieren', 'Kopieren (Strg+C)', props.onCopy, selected.length === 0)}
      {button('Einfügen', 'Einfügen (Strg+V)', props.onPaste, copiedCount === 0)}
      {button('Del', 'Löschen (Entf)', props.onRemove, selected.length === 0)}
      {active && (
        <>
          <SelectField
            fullWidth={false}
            aria-label="Easing"
            value={keyframe?.easing ?? 'linear'}
            options={EASING_OPTIONS}
            onChange={({ target }) => props.onEase(target.value as EasingName)}
          />
          {button('Velocity', 'Keyframe Velocity', () => setOpen('velocity'))}
        </>
      )}
      <EasePresetPicker
        currentHandles={keyframe?.bezierHandles}
        onSelect={({ outX, outY, inX, inY }) => props.onEase('bezier', { outX, outY, inX, inY })}
      />
      {list.length > 2 && isNumeric && button('Smooth', 'Smooth keyframes', () => setOpen('smoother'))}
      {list.length > 1 &&
        button('Reverse', 'Keyframe-Reihenfolge umkehren — Animation rückwärts abspielen', () =>
          apply([{ type: 'REVERSE_KEYFRAMES', payload: { clipId: clip.id, property: active! } }]),
        )}
      {canRove(curves) &&
        button('Rove', 'Rove Across Time — redistribute position keyframes for constant velocity', () =>
          apply(rove(clip, 'posX', 'posY'), { label: 'Keyframes gleichmäßig verteilen' }),
        )}
      <SmallButton
        variant="ghost"
        aria-pressed={mode === 'speed'}
        className={cx(mode === 'speed' && 'bg-accent/15 text-accent')}
        title={mode === 'speed' ? 'Wechsel zu Value-Graph' : 'Wechsel zu Speed-Graph'}
        onClick={() => props.onMode(mode === 'speed' ? 'value' : 'speed')}
      >
        {mode === 'speed' ? 'Speed' : 'Value'}
      </SmallButton>
      <IconButton icon="close" size="xs" aria-label="Graph Editor schließen" onClick={props.onClose} />
      {open === 'velocity' && keyframe && (
        <KeyframeVelocityDialog
          keyframe={keyframe}
          prevKeyframe={list[keyframeIndex - 1]}
          nextKeyframe={list[keyframeIndex + 1]}
          onCancel={() => setOpen(null)}
          onApply={(changed) => {
            // A selection takes precedence over the keyframe that the dialog shows. With nothing
            // selected, the change goes to that one alone.
            const chosen = selected.length > 0 ? selected : [{ property: active!, index: keyframeIndex }]
            // Two that follow each other shape one curve.
            inOneStep(() => {
              // The clip is read from the state again for each keyframe. If 0 and 1 are chosen,
              // the first pass writes the outgoing side of the curve between them and the second
              // its incoming side; starting from the clip of this render, the second would work
              // from handles that are out of date.
              for (const ref of chosen) apply(setVelocity(clipById(getState(), clip.id)!, ref, changed))
            })
            setOpen(null)
          }}
        />
      )}
      {open === 'smoother' && (
        <KeyframeSmootherDialog
          property={active!}
          keyframes={list as Keyframe<number>[]}
          onCancel={() => setOpen(null)}
          onApply={(smoothedKeyframes) => {
            apply([actionWith('SMOOTH_KEYFRAMES', { clipId: clip.id, property: active!, smoothedKeyframes })])
            setOpen(null)
          }}
        />
      )}
    </header>
  )
}
