/** Their tracks are marked with `tag`; `order` is how the service sorts, by all-time popularity without it. */
export const MUSIC_CATEGORIES = [
  { id: 'favorites', label: 'Favoriten' },
  { id: 'angesagt', label: 'Angesagt', order: 'popularity_month' },
  { id: 'neu', label: 'Neu', order: 'releasedate_desc' },
  { id: 'filmisch', label: 'Filmisch', tag: 'cinematic' },
  { id: 'ruhig', label: 'Ruhig', tag: 'relaxation' },
  { id: 'froehlich', label: 'Fröhlich', tag: 'happy' },
  { id: 'energie', label: 'Energie', tag: 'energetic' },
  { id: 'spannung', label: 'Spannung', tag: 'suspense' },
  { id: 'elektronisch', label: 'Elektronisch', tag: 'electronic' },
  { id: 'hiphop', label: 'Hip-Hop', tag: 'hiphop' },
  { id: 'rock', label: 'Rock', tag: 'rock' },
  { id: 'akustik', label: 'Akustik', tag: 'acoustic' },
  { id: 'klassik', label: 'Klassik', tag: 'classical' },
  { id: 'jazz', label: 'Jazz', tag: 'jazz' },
  { id: 'unternehmen', label: 'Unternehmen', tag: 'corporate' },
]
