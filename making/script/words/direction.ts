/** Which way a movement goes as its words say it; empty when they don't. */
export function directionIn(text: string): 'away' | 'toward' | '' {
  const [found, toward] = /\b(?:(towards?)|away from) (?:the camera|us)\b/i.exec(text) ?? []
  return found ? (toward ? 'toward' : 'away') : ''
}
