import { useCallback, useEffect, useState } from 'react'
import { inWords } from '@/common/reasons'
import { type HandlerResult, orThrow } from '@/common/results'
import type { SocialPlatform, SocialState } from '@/host/bridge'
import { useReturns, useTask } from '@/ui/shell/kit'

type AccountAction = 'keys' | 'connect' | 'disconnect'

/** The accounts of all platforms, and what can be done with them, one thing at a time. */
export function useAccounts() {
  const [platforms, setPlatforms] = useState<Record<SocialPlatform, SocialState> | null>(null)
  const [action, setAction] = useState<AccountAction | null>(null)
  const { error, setError, run: attempt } = useTask((cause) => inWords(cause) || 'Das hat nicht geklappt.')
  const isMissing = typeof globalThis.desktopApi?.social?.status !== 'function'

  const load = useCallback(async () => {
    if (isMissing) return
    try {
      setPlatforms(orThrow(await globalThis.desktopApi!.social.status()).platforms)
    } catch (problem) {
      setError(inWords(problem))
    }
  }, [isMissing, setError])
  const returns = useReturns()
  // biome-ignore lint/correctness/useExhaustiveDependencies: somebody may have signed in in the browser
  useEffect(() => void load(), [load, returns])

  /** Answers whether it worked. */
  async function run(name: AccountAction, work: () => Promise<HandlerResult<object>>): Promise<boolean> {
    setAction(name)
    const hasWorked = await attempt(async () => void orThrow(await work()))
    setAction(null)
    await load()
    return hasWorked
  }
  return { platforms, isMissing, action, error, clearError: () => setError(''), run }
}

export type Accounts = ReturnType<typeof useAccounts>
