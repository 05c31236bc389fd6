import styles from './SheetGrabHandle.module.css';

/** The bar at a sheet's top that invites to drag it; a dialog has a small gap there. */
export function SheetGrabHandle() {
  return <div className={styles.handle} aria-hidden="true" />;
}
