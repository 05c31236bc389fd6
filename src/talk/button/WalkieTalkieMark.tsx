const slot = (top: number) => `M39 ${top}h18a3 3 0 0 1 0 6h-18a3 3 0 0 1 0-6z`;

const parts = [
  // The antenna, and the grip that runs from it along the body.
  'M27.5 11.03a3 3 0 0 1 6 0v14.52h20.51a3 3 0 0 1 0 6H30a5 5 0 0 0-5 5v19.9a2.97 2.97 0 0 1-5.94 0V35.55a10 10 0 0 1 8.44-9.88z',
  // The body, open in the middle, with its side key.
  'M30.4 28.05h35.2a9 9 0 0 1 9 9v4h3.45a3 3 0 0 1 3 3v12a3 3 0 0 1-3 3H74.6v19.9a9 9 0 0 1-9 9H30.4a9 9 0 0 1-9-9v-41.9a9 9 0 0 1 9-9zm.6 5.6a4 4 0 0 0-4 4v40.7a4 4 0 0 0 4 4h34a4 4 0 0 0 4-4v-40.7a4 4 0 0 0-4-4z',
  slot(40),
  slot(50),
  slot(60),
];

/** The sign of the talk button: a radio that is held in the hand. */
export function WalkieTalkieMark({ className }: { className?: string | undefined }) {
  return (
    <svg className={className} viewBox="0 0 96 96" fill="currentColor" fillRule="evenodd" aria-hidden="true">
      {parts.map((outline) => (
        <path key={outline} d={outline} />
      ))}
    </svg>
  );
}
