/** Every piece of the UI kit, in every state and in the look that is chosen. */
import { Appearance } from '../Appearance';
import ControlPieces from './kit/controls';
import FloatingPieces from './kit/floating';

export default function KitPage() {
  return (
    <>
      <h2>UI kit</h2>
      <p>What every screen is made of. The look is that of the settings, so it stays.</p>
      <Appearance />
      <ControlPieces />
      <FloatingPieces />
    </>
  );
}
