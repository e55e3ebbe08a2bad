/*
 * Shows a clip's keyframes as curves and lets the user select, ease, copy, paste and delete them.
 * The curves are derived from the clip at every render, while the selection is remembered by
 * moments and looked up again in the current keyframes, so it survives edits that shift their
 * indices. Header, canvas and menu work on that derived selection, and changes go through apply to
 * the editor. Copied keyframes and the graph mode are kept apart from the component's own state.
 */
import { useEffect, useState } from 'react'
import { clamp } from '@/common/basics'
import { type BezierHandles, type EasingName, findClip, isOfClip, type TimelineClip } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { cx, isModalOpen, isTypingTarget, listen, PlainButton, toggled } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { type CopiedKeyframe, pasteKeyframes, removeKeyframes, setEasing } from './edits'
import {
  chosenMoments,
  colourOf,
  curvesOf,
  type KeyframeRef,
  keyOf,
  keysAt,
  momentOf,
  nameOf,
  refOf,
} from './graph/curves'
import { GraphCanvas } from './graph/GraphCanvas'
import type { GraphMode } from './graph/plot'
import { HeaderBar } from './HeaderBar'
import { KeyframeMenu } from './KeyframeMenu'

/**
 * Announced on the section as the keys it takes for itself. They have to match what press handles,
 * so a new shortcut belongs in both places.
 */
const OWN_KEYS = 'Delete Backspace Ctrl+C Ctrl+V Ctrl+A'

/**
 * The part that React's key events and the browser's own have in common, as press is called with
 * both.
 */
type KeyPress = Pick<
  KeyboardEvent,
  'ctrlKey' | 'metaKey' | 'key' | 'target' | 'defaultPrevented' | 'preventDefault'
>

interface Copied {
  copied: readonly CopiedKeyframe[]
  /**
   * Missing until something has been copied. It decides whether a paste goes to the playhead or to
   * the beginning of a clip.
   */
  copiedFrom?: string
  /** The clips that were copied before. */
  clipboard?: readonly TimelineClip[] | null
}

export function GraphEditor({ clip, onClose }: { clip: TimelineClip; onClose: () => void }) {
  const { apply, getState, playhead } = useEditor()
  const [chosen, setActive] = useState<string | null>(null)
  const [hidden, setHidden] = useState<ReadonlySet<string>>(new Set())
  /** When the chosen ones are, and when they were before a drag: undo brings them back there. */
  const [moments, setMoments] = useState<readonly ReadonlySet<string>[]>([new Set()])
  const [{ copied, copiedFrom, clipboard }, setCopied] = useKept<Copied>('copied keyframes', { copied: [] })
  const [mode, setMode] = useKept<GraphMode>('graph mode', 'value')
  const [menu, setMenu] = useState<(KeyframeRef & { x: number; y: number }) | null>(null)

  const curves = curvesOf(clip)
  const properties = Object.keys(curves)
  const visible = properties.filter((property) => !hidden.has(property))
  // The chosen property may have lost its keyframes, or belong to a clip shown before; then the
  // first curve takes over, and without any curve there is none.
  const active = chosen && curves[chosen] ? chosen : (properties[0] ?? null)
  const found = moments.map((chosen) => keysAt(clip, chosen))
  // Takes the first set whose moments all still have a keyframe. If two keyframes were dragged
  // from 1 and 2 s to 3 and 4 s, undo leaves nothing at 3 and 4, so the older set with 1 and 2
  // fits again. If no set fits completely, what is left of the newest counts. The list is never
  // empty, as each change puts a set in front.
  const here = found.find(({ size }, at) => size === moments[at]!.size) ?? found[0]!
  // Nobody deletes or moves what isn't seen.
  const selected = [...here].map(refOf).filter(({ property }) => !hidden.has(property))
  const selection = new Set(selected.map(keyOf))
  const setSelection = (keys: ReadonlySet<string>, isMoved = false) => {
    // The clip is read from the current state, as the one passed in may still be from before an
    // edit made in the same event.
    const now = chosenMoments(findClip(getState().tracks, clip.id)?.clip ?? clip, keys)
    // A drag reports many moves, but only the newest set and the oldest, from before the drag, are
    // kept. A plain selection forgets the older one.
    setMoments((known) => [now, ...(isMoved ? known.slice(-1) : [])])
  }

  // An empty graph helps nobody once something changes.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when keyframes change
  useEffect(() => {
    // Tied to changes of the keyframes, not of the hidden set, so the user can still hide the last
    // curve and it stays hidden until something is edited.
    if (properties.length > 0 && visible.length === 0) setHidden(new Set())
  }, [clip.keyframes, clip.timeRemap])

  const ofActive = selected.filter(({ property }) => property === active)
  // With nothing selected, easing applies to the whole active curve: three keyframes on it give
  // the indices 0, 1 and 2. Without a curve the list is empty.
  const targets =
    selected.length > 0
      ? selected
      : active
        ? curves[active]!.map((_, index): KeyframeRef => ({ property: active, index }))
        : []
  const ease = (easing: EasingName, handles?: BezierHandles) =>
    apply(setEasing(clip.id, targets, easing, handles), { label: 'Keyframe-Easing' })
  // The clipboard of clips is remembered as it is now, only to be compared later: if it has been
  // replaced, clips were copied after these keyframes.
  const copy = () =>
    setCopied({
      copied: selected.map(({ property, index }) => ({ property, keyframe: curves[property]![index]! })),
      copiedFrom: clip.id,
      clipboard: getState().clipboard,
    })
  const paste = () => {
    if (copied.length === 0) return
    // At the beginning of their own clip they would replace what is animated there.
    const at = isOfClip(clip.id, copiedFrom) ? playhead.getEditTime() - clip.start : 0
    // Clip time, held within the clip: with a start of 10 and a duration of 5, a playhead at 12
    // gives 2, one at 8 gives 0 and one at 20 gives 5.
    const pasted = pasteKeyframes(clip, copied, clamp(at, 0, clip.duration))
    apply(pasted, { label: 'Keyframes einfügen' })
    // What was pasted becomes the selection. Its moments come from the planned actions, since the
    // clip at hand doesn't contain the new keyframes yet.
    setMoments([new Set(pasted.map(({ payload }) => momentOf(clip, payload.property, payload.keyframe)))])
  }
  const remove = () => {
    apply(removeKeyframes(clip, selected), { label: 'Keyframes löschen' })
    setSelection(new Set())
  }
  // Hidden curves are left out, in keeping with the rule that nothing unseen is selected.
  const selectAll = () =>
    setSelection(
      new Set(visible.flatMap((property) => curves[property]!.map((_, index) => keyOf({ property, index })))),
    )

  const press = (event: KeyPress) => {
    const isCommand = event.ctrlKey || event.metaKey
    // Two separate tables, so Ctrl+Delete or a plain C does nothing. Lower case lets Ctrl+C work
    // with Caps Lock on.
    const run = isCommand
      ? { c: copy, v: paste, a: selectAll }[event.key.toLowerCase()]
      : { Delete: remove, Backspace: remove }[event.key]
    // An event that is already dealt with is skipped. This keeps Ctrl+V from pasting twice when
    // the window's listener has handled it before it reaches the section. Text fields keep their
    // keys.
    if (!run || event.defaultPrevented || isTypingTarget(event.target, event.key)) return
    event.preventDefault()
    run()
  }
  // What was copied last is meant, also while the clip that was clicked since has the keys.
  useEffect(() => {
    const pressAnywhere = (event: KeyboardEvent) => {
      // The clipboard must be the very same object as when the keyframes were copied, and no
      // dialog may be open.
      const isMeant = copied.length > 0 && getState().clipboard === clipboard && !isModalOpen()
      // Ctrl or Cmd needn't be tested here, since press finds nothing for a plain V.
      const isPaste = event.key.toLowerCase() === 'v' && !event.shiftKey && !event.altKey
      if (isMeant && isPaste) press(event)
    }
    // Listens in the capture phase, ahead of handlers further down. The effect has no dependencies
    // listed and so renews the listener after each render; an older one would paste with outdated
    // keyframes and an outdated clip.
    return listen(window, { keydown: pressAnywhere }, true)
  })
  // The property becomes the active one even when this click hides its curve.
  const toggle = (property: string) => {
    setActive(property)
    setHidden((old) => toggled(old, property))
  }

  return (
    <section
      aria-label="Graph Editor"
      data-owns-keys={OWN_KEYS}
      tabIndex={-1}
      onKeyDown={press}
      onPointerDown={(event) => {
        // A click on an empty spot gives the section the focus, so that its keys work from then
        // on. Buttons and inputs are left out because they take the focus themselves.
        if (!(event.target as Element).closest('button, input'))
          event.currentTarget.focus({ preventScroll: true })
      }}
      className="flex size-full min-h-0 flex-col outline-none"
    >
      <HeaderBar
        {...{ clip, curves, active, selected, mode, onClose }}
        copiedCount={copied.length}
        keyframeIndex={ofActive[0]?.index ?? 0}
        onCopy={copy}
        onPaste={paste}
        onRemove={remove}
        onEase={ease}
        onMode={setMode}
      />
      <div className="flex min-h-0 flex-1">
        <div className="w-28 shrink-0 overflow-y-auto border-r border-line p-1 text-[11px]">
          {properties.length === 0 && <p className="p-1 text-muted">Keine Keyframes</p>}
          {properties.map((property) => (
            <PlainButton
              key={property}
              aria-pressed={!hidden.has(property)}
              title={nameOf(property)}
              onClick={() => toggle(property)}
              className={cx(
                'flex w-full items-center gap-1.5 rounded px-1.5 py-1 text-left',
                property === active ? 'bg-text/10 text-text' : 'text-muted hover:bg-text/5',
              )}
            >
              <span
                className={cx('size-2 shrink-0 rounded-full', hidden.has(property) && 'opacity-30')}
                style={{ background: colourOf(property) }}
              />
              <span className="min-w-0 flex-1 truncate">{nameOf(property)}</span>
              <span className="tabular-nums">{curves[property]!.length}</span>
            </PlainButton>
          ))}
        </div>
        <div key={clip.id} className="min-w-0 flex-1">
          <GraphCanvas
            {...{ clip, visible, active, mode, selection }}
            onSelect={setSelection}
            onActivate={setActive}
            onMenu={setMenu}
          />
        </div>
      </div>
      {menu && <KeyframeMenu {...{ clip, selected }} at={menu} onClose={() => setMenu(null)} />}
    </section>
  )
}
