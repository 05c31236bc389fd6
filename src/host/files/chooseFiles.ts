/** The system's file picker, on a phone and in a browser alike. None when the person cancels. */
export function chooseFiles({ accept = '', multiple = false, capture = '' } = {}): Promise<File[]> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  input.multiple = multiple;
  if (capture) input.capture = capture;
  input.hidden = true;
  // One that is not in the page may be collected while its picker is open.
  document.body.append(input);
  return new Promise((resolve) => {
    const answer = () => {
      input.remove();
      resolve([...(input.files ?? [])]);
    };
    input.addEventListener('change', answer);
    input.addEventListener('cancel', answer);
    input.click();
  });
}
