/*
 * Draws the brand block of the sign-in screens: the eye with the name beside it, and the orb
 * below.
 */
import { BrandEye } from "../kit/BrandEye.tsx";
import { CoreOrb } from "../kit/CoreOrb.tsx";
import "./SignInBrand.css";

export function SignInBrand() {
  return (
    <div className="sign-in-brand">
      <span className="lockup">
        <BrandEye width={46} />
        Korvan
      </span>
      <div className="sign-in-core">
        <CoreOrb size="100%" />
      </div>
    </div>
  );
}
