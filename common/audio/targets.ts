interface LoudnessPreset {
  id: string
  label: string
  description: string
  targetLUFS: number
  truePeakLimit: number
}

const preset = (
  id: string,
  label: string,
  description: string,
  targetLUFS: number,
  truePeakLimit = -1,
): LoudnessPreset => ({ id, label, description, targetLUFS, truePeakLimit })

/** How loud a film has to be where it is shown. */
export const LOUDNESS_TARGETS: readonly LoudnessPreset[] = [
  preset(
    'youtube',
    'YouTube / Streaming',
    'Optimiert für YouTube, Twitch und allgemeines Web-Streaming',
    -14,
  ),
  preset('spotify', 'Spotify', 'Spotify normalisiert auf -14 LUFS (Loud-Modus: -11 LUFS)', -14),
  preset('apple-podcasts', 'Apple Podcasts', 'Apple empfiehlt -16 LUFS für Podcasts', -16),
  preset('ebu-r128', 'EBU R128 (Europa)', 'Europäischer Rundfunk-Standard (ARD, ZDF, BBC)', -23),
  preset(
    'atsc-a85',
    'ATSC A/85 (US Broadcast)',
    'US-amerikanischer Broadcast-Standard (FCC-konform)',
    -24,
    -2,
  ),
  preset('arib-tr-b32', 'ARIB TR-B32 (Japan)', 'Japanischer Broadcast-Standard', -24),
  preset('netflix', 'Netflix', 'Netflix Delivery Specification', -27, -2),
  preset('cinema', 'Kino (Dolby)', 'Dolby Cinema Referenzpegel', -24),
  preset('custom', 'Benutzerdefiniert', 'Eigene LUFS- und True-Peak-Werte', -14),
]

/** Decibels that bring a sound to a loudness without lifting its peaks above their limit. */
export function loudnessGainOffset(
  integrated: number,
  truePeakDb: number | null,
  targetLUFS: number,
  truePeakLimit: number,
): number {
  if (!Number.isFinite(integrated)) return 0
  const gain = targetLUFS - integrated
  const headroom = truePeakDb === null ? Number.NaN : truePeakLimit - truePeakDb
  return Number.isFinite(headroom) ? Math.min(gain, headroom) : gain
}
