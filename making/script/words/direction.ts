const AWAY =
  'away from the camera|deeper into|into the distance|into the depth|back to the|back to us|from behind|' +
  'turns and walks away|walks off into|vom betrachter weg|in die tiefe|in die ferne'
const TOWARD =
  'toward the camera|towards the camera|towards us|toward us|comes closer|approaches the camera|' +
  'auf die kamera zu|auf uns zu'

const holds = (text: string, phrases: string) => phrases.split('|').some((phrase) => text.includes(phrase))

/** Which way a movement goes as its words say it; empty when they don't. */
export function directionIn(text: string): 'away' | 'toward' | '' {
  const lower = text.toLowerCase()
  if (holds(lower, AWAY)) return 'away'
  return holds(lower, TOWARD) ? 'toward' : ''
}
