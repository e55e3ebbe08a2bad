import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { messageOf } from '@/common/basics'
import { shallowEqual } from '@/common/store'
import { keyStatus } from '@/making/world/proxy'
import { useStoreSelector } from '@/ui/shell/store'
import { useInfiniteScrollSentinel } from '../scrollSentinel'

export interface Found<Item> {
  items: readonly Item[]
  hasMore: boolean
}

interface Shown<Item> extends Found<Item> {
  page: number
  loading: boolean
  error: string | null
}

const NOTHING = { items: [], hasMore: false, page: 0, loading: false, error: null }

/**
 * The hits of a service, page by page. An answer counts only while nobody has asked for something else: a slow one
 * can't replace what came after it.
 */
export function usePages<Item, Query>(
  fetchPage: (query: Query, page: number) => Promise<Found<Item>>,
  onError: (message: string, error: unknown) => void,
) {
  const [shown, setShown] = useState<Shown<Item>>(NOTHING)
  const asked = useRef(0)
  const query = useRef<Query | null>(null)
  /** The page that could not be had. */
  const failed = useRef(0)
  const source = useRef({ fetchPage, onError })
  source.current = { fetchPage, onError }
  useEffect(() => () => void asked.current++, [])

  const load = useCallback(async (wanted: Query, page: number) => {
    const turn = ++asked.current
    query.current = wanted
    failed.current = 0
    setShown((current) => ({ ...(page === 1 ? NOTHING : current), loading: true, error: null }))
    try {
      const found = await source.current.fetchPage(wanted, page)
      if (turn !== asked.current) return
      setShown((current) => ({
        items: page === 1 ? found.items : [...current.items, ...found.items],
        hasMore: found.hasMore,
        page,
        loading: false,
        error: null,
      }))
    } catch (error) {
      if (turn !== asked.current) return
      const message = messageOf(error)
      failed.current = page
      // Scrolling would ask again at once, and fail again.
      setShown((current) => ({ ...current, hasMore: false, loading: false, error: message }))
      source.current.onError(message, error)
    }
  }, [])

  const keys = useStoreSelector(keyStatus)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another key may be taken
  useEffect(() => {
    if (failed.current) void load(query.current!, failed.current)
  }, [keys, load])

  const { items, hasMore, page, loading, error } = shown
  const more = useCallback(() => {
    if (query.current !== null && !loading) void load(query.current, page + 1)
  }, [load, loading, page])
  const sentinel = useInfiniteScrollSentinel({ onLoadMore: more, hasMore, loading })

  return {
    items,
    error,
    /** How far the list is, as its frame shows it. */
    course: {
      hasMore,
      loading,
      sentinel,
      onRetry: error ? () => void load(query.current!, failed.current) : undefined,
    },
    /** Choosing a category empties the field for words, which then means that category again. */
    search: useCallback(
      (wanted: Query) => {
        if (failed.current || !shallowEqual(wanted, query.current)) void load(wanted, 1)
      },
      [load],
    ),
    /** A list that no service is asked for. */
    show: useCallback((items: readonly Item[]) => {
      asked.current++
      query.current = null
      setShown({ ...NOTHING, items })
    }, []),
  }
}

/** Calls back for a text once its service can be asked, and for each later one when it has rested. */
export function useRestedText(text: string, ms: number, isUsable: boolean, onRest: (text: string) => void) {
  const last = useRef<string | null>(null)
  const callback = useEffectEvent(onRest)
  useEffect(() => {
    if (!isUsable) last.current = null
    if (!isUsable || text === last.current) return
    const rest = () => {
      last.current = text
      callback(text)
    }
    const timer = setTimeout(rest, last.current === null ? 0 : ms)
    return () => clearTimeout(timer)
  }, [text, ms, isUsable])
}
