import { createContext, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import type { EditorState } from '@/common/project'
import { useNeeded } from '@/ui/shell/kit'
import type { PlayheadClock } from './clock'
import { useStoreSelector } from './store'
import type { EditorContextValue, EditorView } from './types'

export const EditorContext = createContext<EditorContextValue | null>(null)
export const PlayheadContext = createContext<PlayheadClock | null>(null)

/** The editor's operations. Never re-renders its caller. */
export const useEditor = () => useNeeded(EditorContext, 'useEditor must be used within EditorLayout')

export const usePlayheadContext = () =>
  useNeeded(PlayheadContext, 'usePlayheadContext must be used within EditorLayout')

export const useDispatch = () => useEditor().dispatch

/** Part of the editor state; pass `shallowEqual` when the selector builds a new record or list. */
export function useEditorSelector<R>(
  selector: (state: EditorState) => R,
  isEqual?: (a: R, b: R) => boolean,
): R {
  const editor = useEditor()
  const store = useMemo(() => ({ get: editor.getState, subscribe: editor.subscribe }), [editor])
  return useStoreSelector(store, selector, isEqual)
}

/** Part of what the window shows beside the editor state: layout, tabs, history, open project. */
export const useEditorView = <R>(selector: (view: EditorView) => R): R =>
  useStoreSelector(useEditor().view, selector)

/** The timeline's pixels per second. */
export const usePxPerSec = () => useStoreSelector(useEditor().zoom)

/** Whether it plays, at which rate and the like; not re-rendered by the time. */
export function usePlayheadStatus<R extends string | number | boolean | null | undefined>(
  selector: (clock: PlayheadClock) => R,
): R {
  const clock = usePlayheadContext()
  return useSyncExternalStore(clock.subscribeStatus, () => selector(clock))
}

interface PlayheadTimeOptions {
  /** Most updates a second while playing; 0 takes every published time. */
  maxHz?: number
  enabled?: boolean
}

/** The playhead time in seconds; re-renders its caller when it changes. */
export function usePlayheadTime({ maxHz = 0, enabled = true }: PlayheadTimeOptions = {}): number {
  const clock = usePlayheadContext()
  const [time, setTime] = useState(clock.getTime)
  useEffect(() => {
    if (!enabled) return
    let taken = Number.NEGATIVE_INFINITY
    const take = () => {
      const now = performance.now()
      if (clock.playing && maxHz > 0 && now - taken < 1000 / maxHz) return
      taken = now
      setTime(clock.getTime())
    }
    take()
    return clock.subscribeTime(take)
  }, [clock, maxHz, enabled])
  return time
}

/**
 * Ref for an element whose text follows the playhead. The clock writes it directly: a busy machine renders late,
 * and the text would stay behind the line.
 */
export function usePlayheadText(format: (time: number) => string) {
  const clock = usePlayheadContext()
  return (element: HTMLElement | null) => {
    if (!element) return
    // One node for good: a new one with each picture has the bars around it look for their controls anew.
    const shown = new Text()
    element.replaceChildren(shown)
    const write = () => {
      const text = format(clock.getTime())
      if (shown.data !== text) shown.data = text
    }
    write()
    return clock.subscribeTime(write)
  }
}
