import type { Music } from '@/making/script'
import type { AutoBrief } from '../brief'

/** What an order itself says of the music; null leaves it to the script. */
export const orderedMusic = ({ musicWord }: Pick<AutoBrief, 'musicWord'>): Partial<Music> | null =>
  musicWord === undefined ? null : musicWord ? { present: true, mood: musicWord } : { present: false }
