import "./ChangeList.css";

/** What a build has brought, as it stands in the release notes. */
export function ChangeList({ items }: { items: readonly string[] }) {
  return (
    <ul className="changes">
      {items.map((item) => (
        <li key={item}>{item}</li>
      ))}
    </ul>
  );
}
