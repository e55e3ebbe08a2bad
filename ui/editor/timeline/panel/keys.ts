import { useEffect } from 'react'
import { selectedClipIdsOf } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import { isModalOpen, isTypingTarget, listen } from '@/ui/shell/kit'
import { HEADER_WIDTH } from '../geometry'
import { clipElement, type Stage } from '../stage'

interface TimelineKey {
  matches(event: KeyboardEvent): boolean
  /** Answers false when the key is someone else's after all. */
  run(editor: EditorContextValue, event: KeyboardEvent, stage: Stage): unknown
}

const KEYS: TimelineKey[] = [
  {
    matches: ({ key, shiftKey, ctrlKey, metaKey }) =>
      /^[jl]$/i.test(key) && !shiftKey && !ctrlKey && !metaKey,
    run: nudgeTrimmedEdge,
  },
  { matches: (event) => event.key === 'Escape', run: leaveInnermostMode },
  { matches: ({ key }) => key === 'Enter', run: selectFocused },
  {
    matches: ({ key, shiftKey }) => key === 'ContextMenu' || (key === 'F10' && shiftKey),
    run: openClipMenu,
  },
]

/** In trim mode J and L move the edge by a frame; otherwise they belong to the transport. */
function nudgeTrimmedEdge({ getState, dispatch }: EditorContextValue, event: KeyboardEvent) {
  const { trimMode, fps } = getState()
  const { active, clipId, trackId, edge } = trimMode
  if (!active || !clipId || !trackId) return false
  const delta = (event.key.toLowerCase() === 'j' ? -1 : 1) / (fps || 30)
  dispatch(
    edge === 'end'
      ? { type: 'TRIM_CLIP', payload: { clipId, trackId, newDuration: null, delta } }
      : { type: 'TRIM_CLIP_LEFT', payload: { clipId, trackId, delta } },
  )
}

function leaveInnermostMode({ getState, dispatch }: EditorContextValue) {
  const state = getState()
  if (state.trimMode.active) dispatch({ type: 'EXIT_TRIM_MODE' })
  // Also a tool whose clip is gone.
  else dispatch({ type: 'SET_TOOL_MODE', payload: { mode: 'select' } })
  if (getState() !== state) return
  if (state.soloEditClipId) dispatch({ type: 'SET_SOLO_EDIT', payload: null })
  else if (state.selectedGap) dispatch({ type: 'SELECT_GAP', payload: null })
  else if (selectedClipIdsOf(state).length > 0) dispatch({ type: 'SELECT_CLIPS', payload: [] })
}

/** The Tab key leads to the first clip of each track. */
function selectFocused({ dispatch }: EditorContextValue, { target }: KeyboardEvent) {
  const clipId = target instanceof HTMLElement && target.dataset.clipId
  if (!clipId) return false
  dispatch({ type: 'SELECT_CLIP', payload: clipId })
}

/** The menu of the selected clip, for those who have no right button. */
function openClipMenu({ getState }: EditorContextValue, { target }: KeyboardEvent, stage: Stage) {
  const clipId = getState().selectedClipId
  const box = clipId && clipElement(stage, { id: clipId })?.getBoundingClientRect()
  const isOthers = target instanceof Element && target !== document.body && !stage.area?.contains(target)
  if (!box || isOthers) return false
  const visible = stage.area!.getBoundingClientRect().left + HEADER_WIDTH
  stage.overlay.set({ kind: 'clipMenu', clipId, x: Math.max(visible, box.left) + 16, y: box.top + 16 })
}

export function useTimelineKeys(stage: Stage) {
  const { editor } = stage
  useEffect(() => {
    if (stage.secondary) return
    editor.openTimeStretch = ({ id: clipId }) => stage.overlay.set({ kind: 'timeStretch', clipId })
    const press = (event: KeyboardEvent) => {
      if (event.defaultPrevented || isTypingTarget(event.target, event.key) || isModalOpen()) return
      const key = KEYS.find((candidate) => candidate.matches(event))
      if (key && key.run(editor, event, stage) !== false) event.preventDefault()
    }
    return listen(window, { keydown: press })
  }, [editor, stage])
}
