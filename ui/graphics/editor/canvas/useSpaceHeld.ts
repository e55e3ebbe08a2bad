import { useEffect, useState } from 'react'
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
    const forget = () => setHeld(false)
    addEventListener('keydown', press)
    addEventListener('keyup', release)
    addEventListener('blur', forget)
    return () => {
      removeEventListener('keydown', press)
      removeEventListener('keyup', release)
      removeEventListener('blur', forget)
    }
  }, [])
  return held
}
