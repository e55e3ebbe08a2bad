import { useEffect, useState } from 'react'
import { mayFail } from '@/common/basics'
import { initKeyStatus, keyStatus } from '@/making/world/proxy'
import { useStoreSelector } from '@/ui/shell/store'

/** Draws again when a key comes or goes; false until the host has said which keys there are. */
export function useKeysKnown(): boolean {
  const [known, setKnown] = useState(false)
  useStoreSelector(keyStatus)
  useEffect(() => {
    mayFail('[MediaInputPanel] key status:', initKeyStatus).finally(() => setKnown(true))
  }, [])
  return known
}
