/** What the host puts before this script when it installs it in a window. */
interface WindowFacts {
  id: string
  origin: string
}

declare global {
  var __zerquillWindow: WindowFacts
}

export const facts: WindowFacts = globalThis.__zerquillWindow
delete (globalThis as Partial<typeof globalThis>).__zerquillWindow

/** Asks the host for something only it can do for this window. */
export async function askShell<T>(operation: string, argument?: unknown): Promise<T> {
  const response = await fetch(`${facts.origin}/__shell/${facts.id}/${operation}`, {
    method: 'POST',
    body: JSON.stringify(argument ?? null),
  })
  if (!response.ok) throw new Error(`${operation}: ${response.status}`)
  return response.json()
}
