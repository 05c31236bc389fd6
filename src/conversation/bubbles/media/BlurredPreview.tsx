import styles from './ChatMediaImage.module.css';

/** Only a picture that the text itself holds: any other address would be fetched. */
const worthDrawing = (preview: string): boolean => /^data:[^,]*,[\w+/-]+={0,2}$/.test(preview.trim());

/** The tiny picture that comes with a message, drawn until the real one is here. */
export function BlurredPreview({ preview }: { preview: string }) {
  return worthDrawing(preview) && <img className={styles.preview} src={preview.trim()} alt="" />;
}
