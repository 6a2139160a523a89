import './shimmer.css';

/** Words over which a light runs while something is going on. Stands in an element of class `qd-shim`. */
export function Shimmer({ text }: { text: string }) {
  return (
    <span className="qd-shim__text">
      {text}
      <span className="qd-shim__light" aria-hidden>
        <span data-text={text} />
      </span>
    </span>
  );
}
