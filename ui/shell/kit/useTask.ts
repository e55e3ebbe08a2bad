import { useState } from 'react'
import { messageOf } from '@/common/basics'

/** Runs one request at a time and keeps what to tell about its failure. */
export function useTask(
  describe: (error: { code?: string; message?: string; status?: number }) => string = messageOf,
) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const run = async (work: () => Promise<unknown>) => {
    setBusy(true)
    setError('')
    try {
      await work()
      return true
    } catch (failure) {
      setError(describe(failure as Error))
      return false
    } finally {
      setBusy(false)
    }
  }
  return { busy, error, setError, run }
}
