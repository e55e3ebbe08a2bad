/** What kind of video is asked for. */
export interface VideoType {
  id: string
  label: string
  /** Shown beside the choice. */
  hint: string
  /** One picture for each line. */
  shotPerLine: boolean
  /** The script has people that a viewer gets to know. */
  cast: boolean
  /** These people talk; nobody narrates. */
  dialogue: boolean
}

const type = (id: string, label: string, hint: string, traits: Partial<VideoType> = {}): VideoType => ({
  shotPerLine: false,
  cast: false,
  dialogue: false,
  ...traits,
  id,
  label,
  hint,
})

export const VIDEO_TYPES: readonly VideoType[] = [
  type('story', 'Geschichte', 'Eine erzählte Geschichte mit Figuren und einer Wendung.', { cast: true }),
  type('doc', 'Dokumentation', 'Eine These über etwas Wirkliches, mit Bildern belegt.'),
  type('naturedoc', 'Naturdoku', 'Ein Tier oder ein Ort, aus der Ferne beobachtet.'),
  type('lesson', 'Lernvideo', 'Ein Thema Schritt für Schritt, bis man es kann.', { shotPerLine: true }),
  type('explain', 'Erklärvideo', 'Eine Frage, in einem Zug beantwortet.', { shotPerLine: true }),
  type('advert', 'Werbung', 'Ein Produkt im Moment, in dem es hilft.', { shotPerLine: true }),
  type('vlog', 'Vlog', 'Jemand filmt sich selbst und erzählt dabei.', { cast: true }),
  type('news', 'Nachrichten', 'Was geschehen ist, wo, wem und was daraus folgt.', { shotPerLine: true }),
  type('travel', 'Reise', 'Ankommen, umsehen, weiterziehen.'),
  type('series', 'Serie', 'Eine Folge, in der Figuren miteinander reden.', { cast: true, dialogue: true }),
]

export const videoTypeById = (id?: string | null): VideoType =>
  VIDEO_TYPES.find((row) => row.id === id) ?? VIDEO_TYPES[0]!
