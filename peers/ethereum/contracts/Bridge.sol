// SPDX-License-Identifier: UNLICENSED
pragma solidity ^0.8.0;

interface IToken {
    function balanceOf(address owner) external view returns (uint256);
    function transfer(address to, uint256 value) external returns (bool);
    function transferFrom(address from, address to, uint256 value) external returns (bool);
    function approve(address spender, uint256 value) external returns (bool);
    function mint(address to, uint256 value) external;
}

/// A stand-in for the stablecoin's bridge, as far as depositors use it. The same code is deployed at three addresses:
/// as the router, the vault and the exchange between them. Anyone can call its setters.
contract Bridge {
    struct Swap {
        address tokenIn;
        address tokenOut;
        uint24 fee;
        address recipient;
        uint256 deadline;
        uint256 amountIn;
        uint256 amountOutMinimum;
        uint160 sqrtPriceLimitX96;
    }

    address private constant DAI = 0x6B175474E89094C44Da98b954EedeAC495271d0F;

    mapping(address => bool) public allowedSwapTargets;
    mapping(address => bool) public authorizedDepositors;
    uint256 public maxPayloadBytes;
    address public vault;
    uint256 public deposits;

    event Deposited(address beneficiary, address tokenIn, uint256 amountIn, uint256 daiAmount, bytes payload);

    function allowSwapTarget(address target, bool allowed) external {
        allowedSwapTargets[target] = allowed;
    }

    function authorizeDepositor(address depositor, bool authorized) external {
        authorizedDepositors[depositor] = authorized;
    }

    function limitPayload(uint256 bytesAtMost) external {
        maxPayloadBytes = bytesAtMost;
    }

    function useVault(address newVault) external {
        vault = newVault;
    }

    /// Part of the router: takes the tokens, exchanges them for DAI and deposits that in the vault.
    function depositTokenForDai(
        address tokenIn,
        uint256 amountIn,
        uint256 minDaiOut,
        address beneficiary,
        address swapTarget,
        bytes calldata swapCalldata,
        bytes calldata encryptedPayload,
        uint256 deadline
    ) external returns (uint256 depositId, uint256 daiAmount) {
        require(block.timestamp <= deadline, "Router: expired");
        require(allowedSwapTargets[swapTarget], "Router: swap target not allowed");
        IToken(tokenIn).transferFrom(msg.sender, address(this), amountIn);
        IToken(tokenIn).approve(swapTarget, amountIn);
        uint256 before = IToken(DAI).balanceOf(address(this));
        (bool swapped, ) = swapTarget.call(swapCalldata);
        require(swapped, "Router: swap failed");
        daiAmount = IToken(DAI).balanceOf(address(this)) - before;
        require(daiAmount >= minDaiOut, "Router: too little DAI");
        IToken(DAI).approve(vault, daiAmount);
        depositId = Bridge(vault).deposit(daiAmount, encryptedPayload);
        emit Deposited(beneficiary, tokenIn, amountIn, daiAmount, encryptedPayload);
    }

    /// Part of the vault.
    function deposit(uint256 daiAmount, bytes calldata payload) external returns (uint256) {
        require(authorizedDepositors[msg.sender], "Vault: depositor not authorized");
        require(maxPayloadBytes == 0 || payload.length <= maxPayloadBytes, "Vault: payload too large");
        IToken(DAI).transferFrom(msg.sender, address(this), daiAmount);
        return ++deposits;
    }

    /// Part of the exchange: gives 0.999 DAI per token, for tokens with 6 decimals.
    function exactInputSingle(Swap calldata swap) external payable returns (uint256 amountOut) {
        require(block.timestamp <= swap.deadline, "Exchange: expired");
        require(swap.tokenOut == DAI && swap.fee == 100, "Exchange: no such pool");
        IToken(swap.tokenIn).transferFrom(msg.sender, address(this), swap.amountIn);
        amountOut = swap.amountIn * 999 * 10 ** 9;
        require(amountOut >= swap.amountOutMinimum, "Exchange: too little received");
        IToken(DAI).mint(swap.recipient, amountOut);
    }
}
