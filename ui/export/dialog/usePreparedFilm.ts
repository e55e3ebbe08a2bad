import { useEffect, useEffectEvent } from 'react'
import { attempt } from '@/common/basics'
import type { ExpectedFilm } from '@/common/export'
import { desktop } from '@/host/bridge'

/** A choice that holds for so long is probably the one. */
const CHOSEN_AFTER_MS = 300

const prepare = (film: ExpectedFilm | null) =>
  void desktop()
    .exportAPI.prepareWysiwyg(film)
    .catch(() => {})

/**
 * Starts the windows that draw a film while people still choose, and shows it to the first one: that takes seconds.
 * `choice` names all that the film depends on.
 */
export function usePreparedFilm(choice: string, isChoosing: boolean, filmNow: () => ExpectedFilm) {
  const latest = useEffectEvent(filmNow)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another choice is another film
  useEffect(() => {
    if (!isChoosing) return
    const timer = setTimeout(() => {
      // Whoever asks for the film is told why there is none.
      attempt(() => prepare(latest()))
    }, CHOSEN_AFTER_MS)
    return () => clearTimeout(timer)
  }, [choice, isChoosing])
  useEffect(() => () => prepare(null), [])
}
