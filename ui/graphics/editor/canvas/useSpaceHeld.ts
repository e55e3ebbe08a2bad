/*
 * Keeps in React state whether Space is down, switched on by a free press and off by its release.
 */
import { useEffect, useState } from 'react'
import { listen } from '@/ui/shell/kit'
import { isFreeSpace } from '../editing'

/** While Space is held, every tool is the hand. */
export function useSpaceHeld(): boolean {
  const [held, setHeld] = useState(false)
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (!isFreeSpace(event)) return
      event.preventDefault()
      setHeld(true)
    }
    const release = (event: KeyboardEvent) => event.code === 'Space' && setHeld(false)
    // The release goes unheard once the window has lost focus, so blur lets go too.
    return listen(window, { keydown: press, keyup: release, blur: () => setHeld(false) })
  }, [])
  return held
}
