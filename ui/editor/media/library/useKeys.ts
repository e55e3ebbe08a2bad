import { mayFail } from '@/common/basics'
import { initKeyStatus, keyStatus } from '@/making/world/proxy'
import { useLoaded } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'

/** Draws again when a key comes or goes; false until the host has said which keys there are. */
export function useKeysKnown(): boolean {
  useStoreSelector(keyStatus)
  return useLoaded(() => mayFail('[MediaInputPanel] key status:', initKeyStatus).then(() => true)) ?? false
}
