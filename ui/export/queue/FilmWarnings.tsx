/** What people should look at before a film of the queue goes out. */
export const FilmWarnings = ({ warnings = [] }: { warnings?: readonly string[] }) =>
  warnings.map((warning) => (
    <p key={warning} className="select-text text-warning">
      {warning}
    </p>
  ))
