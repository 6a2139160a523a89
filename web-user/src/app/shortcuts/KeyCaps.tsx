/** A combination as `formatCombo` writes it, each of its keys on a cap. */
export function KeyCaps({ label }: { label: string }) {
  const keys = label.match(/[⌃⌥⇧⌘]|[^⌃⌥⇧⌘+\s]+/g) ?? [];
  return (
    <kbd className="kb-keys">
      {keys.map((key) => (
        <kbd key={key}>{key}</kbd>
      ))}
    </kbd>
  );
}
