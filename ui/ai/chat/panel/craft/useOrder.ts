import { useEffect, useState } from 'react'
import type { RunJob } from '@/making/runs'

const USUAL = { language: 'de', aspect: '16:9' }

/** What the film that asks was ordered with. */
export function useOrder(run: RunJob | null, isAsked: boolean) {
  const [order, setOrder] = useState(USUAL)
  const isFilm = isAsked && run?.kind === 'auto'
  useEffect(() => {
    if (!isFilm) return setOrder(USUAL)
    let isShown = true
    void import('@/making/auto').then(({ autoBrief }) => {
      const { language, ratioId } = autoBrief.get()
      if (isShown) setOrder({ language, aspect: ratioId })
    })
    return () => {
      isShown = false
    }
  }, [isFilm])
  return order
}
