/**
 * Turns a platform's refusal into one German sentence for the person who wants to post.
 * platformReason searches REFUSALS with the platform's own text and, if no row fits, once more
 * with a word derived from the status. Rows are tried from top to bottom, so narrow patterns must
 * stay above wide ones: invalid_grant together with "expired" means a lapsed sign-in, and the
 * later row for invalid_grant alone blames the app's credentials.
 */
type Sentence = (label: string) => string

/**
 * Takes the reason first and the label later, so that a row can fix its advice while the table is
 * built and platformReason can fill in the platform.
 */
const unfit =
  (why: string): Sentence =>
  (label) =>
    `${label} nimmt das Video nicht an: ${why}`

/** Why platforms refuse a film or an account, by the codes and words that they give. */
const REFUSALS: readonly (readonly [said: RegExp, sentence: Sentence])[] = [
  [/frame_rate_check/, unfit('Seine Bildrate passt nicht. Exportiere es mit 30 Bildern in der Sekunde.')],
  [/duration_check/, unfit('Es ist zu kurz oder zu lang.')],
  [
    /picture_size_check/,
    unfit('Seine Bildgröße passt nicht. Exportiere es mit 1080 × 1920 oder 1920 × 1080 Bildpunkten.'),
  ],
  [/file_format_check|2207026/, unfit('Sein Format passt nicht. Exportiere es als MP4 mit H.264.')],
  [
    /too_many_posts|uploadLimitExceeded|2207042/,
    (label) => `Bei ${label} ist für heute genug gepostet. Versuche es morgen noch einmal.`,
  ],
  [
    /quotaExceeded|dailyLimitExceeded|reached_active_user_cap/,
    (label) =>
      `Deine Entwickler-App darf bei ${label} heute nichts mehr tun. Versuche es morgen noch einmal.`,
  ],
  [
    /unaudited_client/,
    (label) =>
      `${label} hat deine Entwickler-App noch nicht geprüft. Bis dahin muss das Konto dort privat sein.`,
  ],
  [
    /spam_risk|banned|22070(50|51)/,
    (label) => `${label} lässt dein Konto gerade nichts posten. Sieh dort nach, was vorliegt.`,
  ],
  [
    /youtubeSignupRequired/,
    (label) => `Zu diesem Konto gibt es bei ${label} noch keinen Kanal. Lege dort einen an.`,
  ],
  [
    /accessNotConfigured|SERVICE_DISABLED/,
    (label) =>
      `Deiner Entwickler-App fehlt bei ${label} die Schnittstelle fürs Posten. Schalte sie dort ein.`,
  ],
  [
    /scope_not_authorized|insufficientPermissions|ACCESS_TOKEN_SCOPE_INSUFFICIENT|"code": ?(10|200)\b/,
    (label) => `Bei der Anmeldung hat ${label} das Posten nicht erlaubt bekommen. Verbinde das Konto neu.`,
  ],
  [
    /auth_removed|access_token_invalid|authError|"code": ?190\b|invalid_grant.+(expired|revoked)/s,
    (label) => `Die Anmeldung bei ${label} gilt nicht mehr. Verbinde das Konto neu.`,
  ],
  [
    /invalid_(client|grant|request)|unauthorized_client|unknown application|client_key/,
    (label) =>
      `${label} nimmt die Zugangsdaten der Entwickler-App nicht an. Prüfe sie und verbinde das Konto neu.`,
  ],
  [/access_denied/, (label) => `Die Anmeldung bei ${label} wurde abgelehnt.`],
  [/rate_?limit/i, (label) => `${label} bekommt zu viele Anfragen. Versuche es gleich noch einmal.`],
  [/internal/i, (label) => `${label} hat gerade selbst ein Problem. Versuche es später noch einmal.`],
]

/** What an answer's status tells where its text says nothing that is known. */
const BY_STATUS: Readonly<Record<number, string>> = { 401: 'auth_removed', 429: 'rate_limit' }

/** Why a platform refused, for people; the rest is for the log. */
export function platformReason(label: string, said: string, status = 0): string {
  // The result is a word that a row of REFUSALS matches: 401 gives auth_removed, 503 gives
  // internal. A status like 400, or the default 0, gives nothing to search for.
  const sign = BY_STATUS[status] ?? (status >= 500 ? 'internal' : '')
  // The text goes through the whole table before the status counts, because it is more exact: a
  // 401 whose text says quotaExceeded is reported as a used-up quota, not as a lapsed sign-in.
  const known =
    REFUSALS.find(([words]) => words.test(said)) ?? REFUSALS.find(([words]) => sign && words.test(sign))
  if (known) return known[1](label)
  // Text made only of whitespace counts as no reason given.
  return said.trim()
    ? `${label} hat aus einem Grund abgelehnt, der hier nicht bekannt ist. Sieh in deinem Konto dort nach.`
    : `${label} hat abgelehnt und nennt keinen Grund. Versuche es später noch einmal.`
}
