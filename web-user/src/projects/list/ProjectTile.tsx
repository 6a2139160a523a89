import './tile.css';

/** Stands for a project by the first letter of its name. */
export function ProjectTile({ name, size = 'md' }: { name: string; size?: 'sm' | 'md' }) {
  const [first = '?'] = name.trim();
  return (
    <span className="pj-tile" data-size={size} aria-hidden>
      {first.toUpperCase()}
    </span>
  );
}
