import { detectEpisodeRequest } from '@/making/script'
import type { AutoBrief } from '../brief'

/** Whether an order goes on with a series, and with which episode; null for something new. */
export const wishedEpisode = ({ reading, prompt }: Pick<AutoBrief, 'reading' | 'prompt'>) => {
  // "Wie geht die Geschichte weiter?" may be talk, and is made into a film all the same.
  if (!reading || reading.want === 'talk') return detectEpisodeRequest(prompt)
  return reading.want === 'episode' && reading.episode !== 1 ? { episodeNo: reading.episode } : null
}
