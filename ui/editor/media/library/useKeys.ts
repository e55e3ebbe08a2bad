import { useEffect, useState } from 'react'
import { initKeyStatus, onKeyStatus } from '@/making/world/proxy'

/** Draws again when a key comes or goes; false until the host has said which keys there are. */
export function useKeysKnown(): boolean {
  const [known, setKnown] = useState(false)
  const [, redraw] = useState(0)
  useEffect(() => {
    const end = onKeyStatus(() => redraw((count) => count + 1))
    initKeyStatus()
      .catch((error) => console.warn('[MediaInputPanel] key status:', error))
      .finally(() => setKnown(true))
    return end
  }, [])
  return known
}
