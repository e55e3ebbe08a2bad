import { useCallback, useEffect, useState } from 'react'
import { inWords } from '@/common/reasons'
import type { HandlerResult } from '@/common/results'
import type { SocialPlatform, SocialState } from '@/host/bridge'

type AccountAction = 'keys' | 'connect' | 'disconnect'

/** The accounts of all platforms, and what can be done with them, one thing at a time. */
export function useAccounts() {
  const [platforms, setPlatforms] = useState<Record<SocialPlatform, SocialState> | null>(null)
  const [action, setAction] = useState<AccountAction | null>(null)
  const [error, setError] = useState('')
  const isMissing = typeof globalThis.desktopApi?.social?.status !== 'function'

  const load = useCallback(async () => {
    if (isMissing) return
    try {
      const answer = await globalThis.desktopApi!.social.status()
      if (answer.success) setPlatforms(answer.platforms)
      else setError(inWords(answer.error))
    } catch (problem) {
      setError(inWords(problem))
    }
  }, [isMissing])
  useEffect(() => void load(), [load])

  /** Answers whether it worked. */
  async function run(name: AccountAction, work: () => Promise<HandlerResult<object>>): Promise<boolean> {
    setAction(name)
    setError('')
    try {
      const answer = await work()
      if (!answer.success) setError(inWords(answer.error) || 'Das hat nicht geklappt.')
      return answer.success
    } catch (problem) {
      setError(inWords(problem))
      return false
    } finally {
      setAction(null)
      await load()
    }
  }
  return { platforms, isMissing, action, error, clearError: () => setError(''), run }
}

export type Accounts = ReturnType<typeof useAccounts>
