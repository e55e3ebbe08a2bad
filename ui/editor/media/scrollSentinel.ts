import { useEffect, useRef } from 'react'

interface SentinelOptions {
  onLoadMore: () => void
  hasMore: boolean
  loading?: boolean
  /** How far outside of the visible area it already counts. */
  rootMargin?: string
}

/** Attach it to an element behind the last result: it asks for the next page when that comes into view. */
export function useInfiniteScrollSentinel<Element extends HTMLElement = HTMLDivElement>(
  options: SentinelOptions,
) {
  const { onLoadMore, hasMore, loading = false, rootMargin = '200px' } = options
  const sentinel = useRef<Element>(null)
  const isAsking = useRef(false)
  useEffect(() => {
    const element = sentinel.current
    if (!element || !hasMore) return
    const watch = new IntersectionObserver(
      ([entry]) => {
        if (!entry?.isIntersecting || loading || isAsking.current) return
        isAsking.current = true
        // One burst of reports asks for one page.
        setTimeout(() => {
          isAsking.current = false
        })
        onLoadMore()
      },
      { rootMargin, threshold: 0 },
    )
    watch.observe(element)
    return () => watch.disconnect()
  }, [onLoadMore, hasMore, loading, rootMargin])
  return sentinel
}
