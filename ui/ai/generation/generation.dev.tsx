/*
 * Imports the neighbouring index module after mounting, puts it on the global object and lists its
 * export names; the list stays empty until the import resolves.
 */
import { useEffect, useState } from 'react'

/** Opens the module for tests and the console: `generation.generateVideoWithPolling(…)`. */
export default function GenerationPage() {
  const [names, setNames] = useState<string[]>([])
  useEffect(() => {
    void import('.').then((generation) => {
      Object.assign(globalThis, { generation })
      setNames(Object.keys(generation))
    })
  }, [])
  return (
    <ul id="generation" className="p-6 text-text">
      {names.map((name) => (
        <li key={name}>{name}</li>
      ))}
    </ul>
  )
}
