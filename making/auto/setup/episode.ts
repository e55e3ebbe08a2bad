import { detectEpisodeRequest } from '@/making/script'
import type { AutoBrief } from '../brief'

/** Whether an order goes on with a series, and with which episode; null for something new. */
export const wishedEpisode = ({ reading, prompt }: Pick<AutoBrief, 'reading' | 'prompt'>) => {
  if (!reading) return detectEpisodeRequest(prompt)
  return reading.want === 'episode' && reading.episode !== 1 ? { episodeNo: reading.episode } : null
}
