import { useEffect, useState } from 'react'

/** What `load` gives, undefined until then; loaded anew when `about` changes. */
export function useLoaded<Value>(load: () => Promise<Value>, about?: unknown): Value | undefined {
  const [value, setValue] = useState<Value>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: `about` says what it depends on
  useEffect(() => {
    let isCurrent = true
    setValue(undefined)
    void load().then((found) => isCurrent && setValue(found))
    return () => {
      isCurrent = false
    }
  }, [about])
  return value
}
