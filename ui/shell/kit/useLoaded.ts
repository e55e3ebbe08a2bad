import { useEffect, useState } from 'react'
import { takeUnlessOver } from '@/ui/shell/store'

/** What `load` gives, undefined until then; loaded anew when something of `about` changes. */
export function useLoaded<Value>(load: () => Promise<Value>, ...about: unknown[]): Value | undefined {
  const [value, setValue] = useState<Value>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: `about` says what it depends on
  useEffect(() => {
    setValue(undefined)
    return takeUnlessOver(load(), setValue)
  }, [...about])
  return value
}
